import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

export interface RpcAnswer {
  id?: number
  method?: string
  result?: unknown
  error?: { code: number; message: string }
}

/** Simulates an AI app: starts Orvella's adapter with the given program, and exchanges MCP messages with it. */
export class AiApp {
  private readonly waiting = new Map<number, (answer: RpcAnswer) => void>()
  private lastId = -1
  private readonly child
  /** Resolves when the adapter has ended. */
  readonly ended: Promise<void>

  constructor(
    launcher: string,
    /** Called for messages that answer no request, for example when the list of tools has changed. */
    private readonly onNotice: (method: string) => void = () => {},
  ) {
    // Real AI apps pass on only a few environment variables to the programs that they start.
    const { HOME, PATH, APPDATA } = process.env
    const [command, args] = launcher.endsWith('.cmd') ? ['cmd', ['/c', launcher]] : [launcher, []]
    this.child = spawn(command, args, { env: { HOME, PATH, APPDATA }, stdio: ['pipe', 'pipe', 'ignore'] })
    this.child.stdin.on('error', () => {})
    createInterface({ input: this.child.stdout }).on('line', (line) => this.receive(line))
    this.ended = new Promise((resolve) => {
      this.child.on('error', () => resolve()).on('exit', () => resolve())
    })
  }

  async connect(name: string): Promise<void> {
    await this.request('initialize', {
      protocolVersion: '2025-06-18',
      capabilities: {
        extensions: { 'io.modelcontextprotocol/ui': { mimeTypes: ['text/html;profile=mcp-app'] } },
      },
      clientInfo: { name, version: '1' },
    })
    this.write({ method: 'notifications/initialized' })
  }

  /** Never rejects. If the adapter has ended, the answer contains an `error`. */
  request(method: string, params: object = {}): Promise<RpcAnswer> {
    const id = (this.lastId += 1)
    return new Promise((resolve) => {
      this.waiting.set(id, resolve)
      void this.ended.then(() => resolve({ error: { code: 0, message: 'It has ended.' } }))
      this.write({ id, method, params })
    })
  }

  close(): void {
    this.child.stdin.end()
  }

  private write(message: object): void {
    this.child.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`)
  }

  private receive(line: string): void {
    const message = JSON.parse(line) as RpcAnswer
    if (message.method) return this.onNotice(message.method)
    this.waiting.get(message.id!)?.(message)
    this.waiting.delete(message.id!)
  }
}
