import { LineReader } from '../lineReader'
import { Adapter } from './adapter'
import { relayThrough, sandboxedAppBundle } from './relay'

// The program that AI apps start. Its standard output belongs to their protocol, so it says everything else elsewhere.
const log = (...parts: unknown[]) => void process.stderr.write(`[orvella-mcp] ${parts.join(' ')}\n`)

// A pipe that nobody reads any more is the app's end, not a fault.
process.stdout.on('error', () => process.exit(0))
process.stderr.on('error', () => {})

const bundle = sandboxedAppBundle()
if (bundle) relayThrough(bundle, log)
else {
  const adapter = new Adapter(
    (message) => process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`),
    log,
  )
  const reader = new LineReader((line) => adapter.receive(line))
  process.stdin.on('data', (chunk) => reader.push(chunk))
  // The last answers may still be on their way to the pipe.
  process.stdin.on('end', () => process.stdout.write('', () => process.exit(0)))
  log('ready')
}
