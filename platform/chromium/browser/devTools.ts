/*
 * Sends commands to a browser as JSON texts that each end with a zero byte, and matches the
 * answers to them by number. `send` keeps the callbacks of its promise in `waiting`, `read` cuts
 * the incoming bytes into messages, and `receive` settles the promise or passes an event to the
 * listeners for its method. `end` rejects what is still waiting once the pipe closes or fails.
 */
import type { Readable, Writable } from 'node:stream'

type Parameters = Record<string, unknown>
type Listener = (parameters: Parameters, sessionId: string | undefined) => void

interface Message {
  id?: number
  method?: string
  params?: Parameters
  result?: Parameters
  error?: { message: string }
  sessionId?: string
}

/** Controls a browser over the pipe that it was started with. Other programs have no access to this pipe. */
export class DevTools {
  private readonly waiting = new Map<
    number,
    { resolve: (result: Parameters) => void; reject: (error: Error) => void }
  >()
  private readonly listeners = new Map<string, Listener[]>()
  private lastId = 0
  /**
   * Pieces of a message whose zero byte hasn't arrived. They are joined before decoding, because a
   * piece may end in the middle of a UTF-8 character.
   */
  private unread: Buffer[] = []
  private closed = false

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
  ) {
    fromBrowser.on('data', (data: Buffer) => this.read(data))
    fromBrowser.on('close', () => this.end())
    // If the browser is killed, both ends of the pipe may report an error. An error without a listener would end
    // Orvella.
    fromBrowser.on('error', () => this.end())
    toBrowser.on('error', () => this.end())
  }

  send<T = Parameters>(method: string, params: Parameters = {}, sessionId?: string): Promise<T> {
    return new Promise((resolve, reject) => {
      // After `end`, nothing would settle a new entry in `waiting`.
      if (this.closed) return reject(new Error('The browser has ended'))
      const id = (this.lastId += 1)
      this.waiting.set(id, { resolve: (result) => resolve(result as T), reject })
      this.toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  on(method: string, listener: Listener): void {
    this.listeners.set(method, [...(this.listeners.get(method) ?? []), listener])
  }

  private read(data: Buffer): void {
    let rest = data
    // If the data is "A\0B\0C", A and B are received now, and C waits in `unread` for the next
    // data.
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      const text = Buffer.concat([...this.unread, rest.subarray(0, end)]).toString()
      this.unread = []
      rest = rest.subarray(end + 1)
      this.receive(JSON.parse(text) as Message)
    }
    if (rest.length > 0) this.unread.push(rest)
  }

  private receive({ id, method, params = {}, result = {}, error, sessionId }: Message): void {
    if (id !== undefined) {
      const request = this.waiting.get(id)
      this.waiting.delete(id)
      if (error) request?.reject(new Error(error.message))
      else request?.resolve(result)
    } else if (method) {
      for (const listener of this.listeners.get(method) ?? []) listener(params, sessionId)
    }
  }

  private end(): void {
    // Can run more than once, for an error and then for the close. The second time, `waiting` is
    // empty.
    this.closed = true
    for (const { reject } of this.waiting.values()) reject(new Error('The browser has ended'))
    this.waiting.clear()
  }
}
