import { fileURLToPath } from 'node:url'
import { startWithEnvironment } from './startWithEnvironment'

// The entry point of the built application.
await startWithEnvironment(process.env, fileURLToPath(new URL('.', import.meta.url)))
