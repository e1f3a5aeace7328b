import { randomBytes } from 'node:crypto'
import { chmodSync, existsSync, rmSync, utimesSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'

const HOUR_MS = 3_600_000

interface Options {
  onConnection(socket: Socket): void
  /** Called each time the socket has been opened, because its path may have changed. */
  onListening(path: string): void
  /**
   * How often the socket file gets a new date, in milliseconds. Without one, macOS deletes it as an old temporary file.
   */
  touchMs?: number
}

/** The socket through which AI apps reach Orvella. It is opened again if its file is deleted. */
export class AssistantSocket {
  private server: Server | null = null
  private touching: NodeJS.Timeout | undefined
  private currentPath: string

  constructor(
    private readonly usualPath: string,
    private readonly options: Options,
  ) {
    this.currentPath = usualPath
  }

  get path(): string {
    return this.currentPath
  }

  get isListening(): boolean {
    return this.server?.listening ?? false
  }

  /** False on Windows, which uses named pipes instead of socket files. */
  private get usesFile(): boolean {
    return !this.path.startsWith('\\\\')
  }

  start(): void {
    if (this.server) return
    if (this.usesFile) this.freePath()
    this.listen()
    if (this.usesFile)
      this.touching = setInterval(() => this.renewFileDate(), this.options.touchMs ?? HOUR_MS).unref()
  }

  /** Accepts no more connections. Open connections stay open. */
  stopAcceptingConnections(): void {
    clearInterval(this.touching)
    this.server?.close()
    this.server = null
  }

  private listen(): void {
    const { path } = this
    const server = createServer((socket) => this.options.onConnection(socket))
    server.on('error', (error) => console.error(`[Assistant] control server error: ${error.message}`))
    server.listen(path, () => {
      try {
        if (this.usesFile) chmodSync(path, 0o600)
      } catch {
        // Some file systems don't support permissions. The socket also works without them.
      }
      this.options.onListening(path)
    })
    this.server = server
  }

  /** Deletes the socket file that remains after a crash. If it can't be deleted, chooses another path. */
  private freePath(): void {
    try {
      rmSync(this.path, { force: true })
    } catch {
      // The file may belong to another user, because some systems have one temp folder for all users.
    }
    if (existsSync(this.path)) {
      this.currentPath = this.usualPath.replace(/(\.\w+)?$/, `-${randomBytes(4).toString('hex')}$1`)
    }
  }

  /**
   * Gives the socket file a new date, because macOS deletes temporary files that are three days old. Without the file,
   * no AI app can connect.
   */
  private renewFileDate(): void {
    try {
      utimesSync(this.path, new Date(), new Date())
    } catch {
      // The file was deleted, so a new socket is opened. Open connections stay open.
      this.server?.close()
      this.freePath()
      this.listen()
    }
  }
}
