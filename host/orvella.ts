import { fileURLToPath } from 'node:url'
import { startWithEnvironment } from './start'

await startWithEnvironment(process.env, fileURLToPath(new URL('.', import.meta.url)))
