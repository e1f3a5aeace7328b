import { buildAll } from './build.mjs'

await buildAll({ page: !process.argv.includes('--dev') })
await import('../dist/run.js')
