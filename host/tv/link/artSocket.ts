import { WebSocket } from 'ws'
import type { TvRecord } from '../../../shared/bridge/tv'
import { readFrame, type IncomingFrame } from './incomingFrame'
import type { TvTimeLimits } from '../timeLimits'
import { notConnectedError, withoutToken } from '../tvErrors'

export type FrameListener = (frame: IncomingFrame) => void

const SOCKET_STATES = ['CONNECTING', 'OPEN', 'CLOSING', 'CLOSED'] as const
export type SocketState = (typeof SOCKET_STATES)[number]

export interface ArtSocketReceiver {
  opened(): void
  received(frame: IncomingFrame): void
  failed(error: Error): void
  closed(code: number, reason: string): void
}

export interface ArtSocketOptions {
  limits: Pick<TvTimeLimits, 'heartbeatInterval' | 'heartbeatSilent' | 'uploadConfirmation'>
  now(): number
}

/**
 * One web socket to the art application of one TV. It keeps the record of that TV, so that whatever it still
 * delivers after the connection has moved on is put down to the right one.
 */
export class ArtSocket {
  /** Nobody has closed it: the TV was silent for too long. */
  wentSilent = false
  /** The TV has sent a malformed close code. */
  closedOddly = false
  private readonly waiting = new Set<FrameListener>()
  private heartbeat: NodeJS.Timeout | undefined
  private answersPings = false
  private lastHeardAt = 0

  constructor(
    private readonly socket: WebSocket,
    readonly tv: TvRecord,
    private readonly receiver: ArtSocketReceiver,
    private readonly options: ArtSocketOptions,
  ) {
    socket.on('open', () => {
      this.startHeartbeat()
      receiver.opened()
    })
    socket.on('message', (data: Buffer) => this.receive(data))
    socket.on('pong', () => {
      this.answersPings = true
      this.lastHeardAt = options.now()
    })
    // Stays on when the socket is put aside: closing one that is still connecting raises an error, too.
    socket.on('error', (error) => receiver.failed(withoutToken(error)))
    socket.on('close', (code, reason) => {
      clearInterval(this.heartbeat)
      receiver.closed(code, reason.toString())
    })
  }

  get state(): SocketState {
    return SOCKET_STATES[this.socket.readyState]
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN
  }

  /** Offers every later frame to the listener, after the connection has dealt with it. Answers a remover. */
  listen(listener: FrameListener): () => void {
    this.waiting.add(listener)
    return () => void this.waiting.delete(listener)
  }

  /** Settles when the data is on its way. */
  send(data: string | Uint8Array): Promise<void> {
    return new Promise((resolve, reject) => {
      if (!this.isOpen) return reject(notConnectedError())
      this.socket.send(data, (error) => (error ? reject(notConnectedError()) : resolve()))
    })
  }

  close(): void {
    clearInterval(this.heartbeat)
    this.socket.close()
  }

  private receive(data: Buffer): void {
    this.lastHeardAt = this.options.now()
    const frame = readFrame(data)
    for (const listener of [this.receiver.received, ...this.waiting]) {
      try {
        listener(frame)
      } catch (error) {
        console.error(`[Simple] A message from ${this.tv.ip} could not be handled:`, error)
      }
    }
  }

  /**
   * A TV that is switched off or leaves the network usually never closes its socket. One that has answered a
   * ping before and then stays silent is gone; one that never answers any is left alone.
   */
  private startHeartbeat(): void {
    const { limits, now } = this.options
    let wasSending = false
    this.lastHeardAt = now()
    this.socket.ping()
    this.heartbeat = setInterval(() => {
      if (!this.isOpen) return
      // Pings wait behind a large picture. That the TV has taken it is a sign of life, too.
      const isSending = this.socket.bufferedAmount > 0
      if (wasSending && !isSending) this.lastHeardAt = now()
      wasSending = isSending
      const patience = isSending ? limits.uploadConfirmation : limits.heartbeatSilent
      if (this.answersPings && now() - this.lastHeardAt > patience) {
        this.wentSilent = true
        this.socket.terminate()
      } else this.socket.ping()
    }, limits.heartbeatInterval)
  }
}
