import { LineReader } from '../lineReader'
import { Adapter } from './adapter'
import { relayThrough, appBundleToRelayThrough } from './relay'

// The program that AI apps start. Its standard output is reserved for their protocol, so it logs to standard error.
const log = (...parts: unknown[]) => void process.stderr.write(`[orvella-mcp] ${parts.join(' ')}\n`)

// The pipe breaks when the AI app has ended, so this program ends too.
process.stdout.on('error', () => process.exit(0))
process.stderr.on('error', () => {})

const bundle = appBundleToRelayThrough()
if (bundle) relayThrough(bundle, log)
else {
  const adapter = new Adapter(
    (message) => process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`),
    log,
  )
  const reader = new LineReader((line) => adapter.receive(line))
  process.stdin.on('data', (chunk) => reader.push(chunk))
  // Exits only when all answers that wait in the output buffer have been written.
  process.stdin.on('end', () => process.stdout.write('', () => process.exit(0)))
  log('ready')
}
