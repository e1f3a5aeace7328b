import { decodeFrame, encodeMessage, errorFromFailure, errorMessageWithRequestName } from './wire'
import type { Frame } from './wire'

export type Listener = (...payload: unknown[]) => void

/**
 * Carries messages between a page and its host. They arrive in the order in which they were sent, except for blocking
 * requests.
 */
export interface HostChannel {
  send(frame: Frame): void
  onFrame(listener: (frame: Frame) => void): void
  /** Calls the listener when the host has stopped. Requests that are still open get no answer. */
  onClosed(listener: () => void): void
  /** Sends a request and returns the host's answer. The page can't do anything else until the answer arrives. */
  askBlocking(text: string): string
}

/** Sends requests to the host, and receives its events. Both are identified by their names. */
export interface HostConnection {
  ask(name: string, args: unknown[]): Promise<unknown>
  askBlocking(name: string, args: unknown[]): unknown
  /** Sends a message that gets no answer. Does nothing if the host has stopped. */
  tell(name: string, args: unknown[]): void
  /** Adds a listener, and returns a function that removes it. A function that is added twice is called twice. */
  listen(name: string, listener: Listener): () => void
  removeListeners(name: string): void
}

export class Listeners {
  private readonly entries = new Map<string, { call: Listener }[]>()

  add(name: string, call: Listener): () => void {
    const entry = { call }
    this.entries.set(name, [...(this.entries.get(name) ?? []), entry])
    return () => {
      this.entries.set(name, this.entries.get(name)?.filter((other) => other !== entry) ?? [])
    }
  }

  removeAll(name: string): void {
    this.entries.delete(name)
  }

  /** Calls all listeners, even if one of them throws. Errors are thrown again afterwards, so that they are reported. */
  callAll(name: string, payload: unknown[]): void {
    for (const { call } of this.entries.get(name) ?? []) {
      try {
        call(...payload)
      } catch (error) {
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }
}

export class PageConnection implements HostConnection {
  private readonly waiting = new Map<
    number,
    { name: string; resolve: (value: unknown) => void; reject: (error: Error) => void }
  >()
  private readonly listeners = new Listeners()
  private lastId = 0
  private closed = false

  constructor(private readonly channel: HostChannel) {
    channel.onFrame((frame) => this.receive(frame))
    channel.onClosed(() => {
      this.closed = true
      for (const { name, reject } of this.waiting.values()) reject(createHostStoppedError(name))
      this.waiting.clear()
    })
  }

  ask(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.closed) return reject(createHostStoppedError(name))
      const id = (this.lastId += 1)
      const frame = encodeMessage(['ask', id, name, args])
      this.waiting.set(id, { name, resolve, reject })
      this.channel.send(frame)
    })
  }

  askBlocking(name: string, args: unknown[]): unknown {
    return (JSON.parse(this.channel.askBlocking(JSON.stringify([name, args]))) as unknown[])[0]
  }

  tell(name: string, args: unknown[]): void {
    if (!this.closed) this.channel.send(encodeMessage(['tell', name, args]))
  }

  listen(name: string, listener: Listener): () => void {
    return this.listeners.add(name, listener)
  }

  removeListeners(name: string): void {
    this.listeners.removeAll(name)
  }

  private receive(frame: Frame): void {
    const message = decodeFrame(frame)
    if (message[0] === 'push') {
      this.listeners.callAll(message[1], message[2])
    } else if (message[0] === 'answer' || message[0] === 'failure') {
      const request = this.waiting.get(message[1])
      this.waiting.delete(message[1])
      if (message[0] === 'answer') request?.resolve(message[2])
      else request?.reject(errorFromFailure(message))
    }
  }
}

function createHostStoppedError(name: string): Error {
  return new Error(errorMessageWithRequestName(name, 'Orvella has stopped. Start it again to go on.'))
}
