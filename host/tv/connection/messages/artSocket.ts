import { WebSocket } from 'ws'
import type { TvRecord } from '../../../../shared/bridge/tv'
import { parseMessage, type ParsedMessage } from './tvMessage'
import type { TvTimeLimits } from '../../timeLimits'
import { notConnectedError, errorWithoutToken } from '../../tvErrors'

export type MessageListener = (message: ParsedMessage, socket: ArtSocket) => void

const SOCKET_STATES = ['CONNECTING', 'OPEN', 'CLOSING', 'CLOSED'] as const
export type SocketState = (typeof SOCKET_STATES)[number]

export interface ArtSocketReceiver {
  opened(socket: ArtSocket): void
  /** Called when the socket has opened. Resolves to false if it leads to another TV, which must get no requests. */
  isRightTv(socket: ArtSocket): Promise<boolean>
  received(message: ParsedMessage, socket: ArtSocket): void
  /** Called once at the end. `error` is null if the TV has closed the socket without an error. */
  closed(socket: ArtSocket, code: number, reason: string, error: Error | null): void
}

export interface ArtSocketOptions {
  limits: Pick<TvTimeLimits, 'heartbeatInterval' | 'heartbeatSilent' | 'uploadConfirmation'>
}

/** One web socket to a TV's art application. */
export class ArtSocket {
  private error: Error | null = null
  /** The listeners for new messages, each with the function to call if the socket closes. */
  private readonly waiting = new Map<MessageListener, () => void>()
  private heartbeat: NodeJS.Timeout | undefined
  private answersPings = false
  /**
   * How long the TV has been silent. Each heartbeat adds its interval. A clock would also count the time in which
   * Orvella itself was too busy to read the TV's answers.
   */
  private silentMs = 0
  private isRightTv: Promise<boolean> | undefined

  constructor(
    private readonly socket: WebSocket,
    readonly tv: TvRecord,
    private readonly receiver: ArtSocketReceiver,
    private readonly options: ArtSocketOptions,
  ) {
    socket.on('open', () => {
      this.startHeartbeat()
      this.isRightTv = receiver.isRightTv(this)
      receiver.opened(this)
    })
    socket.on('message', (data: Buffer) => this.receive(data))
    socket.on('pong', () => {
      this.answersPings = true
      this.silentMs = 0
    })
    // This listener is never removed, because `close` emits an error if the socket is still connecting. Without a
    // listener, the error would be thrown.
    socket.on('error', (error) => this.terminateWithError(errorWithoutToken(error)))
    socket.on('close', (code, reason) => {
      this.close()
      receiver.closed(this, code, reason.toString(), this.error)
    })
  }

  get state(): SocketState {
    return SOCKET_STATES[this.socket.readyState]
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN
  }

  /**
   * Calls `listener` with each new message, after the connection has handled it. Calls `onClosed` when the socket
   * closes. Returns a function that removes the listener.
   */
  listen(listener: MessageListener, onClosed: () => void): () => void {
    this.waiting.set(listener, onClosed)
    return () => void this.waiting.delete(listener)
  }

  /**
   * Sends data once it is certain that the socket leads to the right TV. Throws if it leads to another one. Resolves
   * when the data has been written to the network.
   */
  async send(data: string | Uint8Array): Promise<void> {
    if (!(await this.isRightTv)) throw notConnectedError()
    return new Promise((resolve, reject) => {
      if (!this.isOpen) return reject(notConnectedError())
      this.socket.send(data, (error) => (error ? reject(notConnectedError()) : resolve()))
    })
  }

  close(): void {
    clearInterval(this.heartbeat)
    this.socket.close()
    for (const onClosed of this.waiting.values()) onClosed()
  }

  private terminateWithError(error: Error): void {
    this.error ??= error
    this.socket.terminate()
  }

  private receive(data: Buffer): void {
    this.silentMs = 0
    const message = parseMessage(data)
    for (const listener of [this.receiver.received, ...this.waiting.keys()]) {
      try {
        listener(message, this)
      } catch (error) {
        console.error(`[Simple] A message from ${this.tv.ip} could not be handled:`, error)
      }
    }
  }

  /**
   * Pings the TV regularly, because TVs that lose power or leave the network usually don't close their socket. If a TV
   * has answered pings and is then silent for too long, the socket is closed. Some TVs never answer pings; their
   * sockets stay open.
   */
  private startHeartbeat(): void {
    const { limits } = this.options
    let wasSending = false
    this.socket.ping()
    this.heartbeat = setInterval(() => {
      // The connection is closing. Some TVs fall asleep before they have closed it, so the socket doesn't wait for
      // them.
      if (!this.isOpen) return this.socket.terminate()
      // While a large picture is being sent, pings have to wait. Once it has been sent, the TV gets the full time again
      // to answer them.
      const isSending = this.socket.bufferedAmount > 0
      this.silentMs = wasSending && !isSending ? 0 : this.silentMs + limits.heartbeatInterval
      wasSending = isSending
      const allowedSilenceMs = isSending ? limits.uploadConfirmation : limits.heartbeatSilent
      if (this.answersPings && this.silentMs > allowedSilenceMs) {
        this.terminateWithError(new Error('The TV has stopped answering'))
      } else this.socket.ping()
    }, limits.heartbeatInterval)
  }
}
