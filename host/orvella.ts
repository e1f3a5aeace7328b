import { fileURLToPath } from 'node:url'
import { start } from './start'

await start(process.env, fileURLToPath(new URL('.', import.meta.url)))
