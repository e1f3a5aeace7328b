/** The page's half of the bridge, made from the contract's table: every member becomes a function or a value. */

import type { Member, MemberKind, PageSide, TransportEvent } from './members'
import { decode, encode, failureText } from './wire'
import type { Frame } from './wire'

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- the table holds members of every signature
type AnyMember = Member<MemberKind, any>
type Listener = (...payload: unknown[]) => void

/** Groups of members, and members that stand by themselves. */
export type Contract = Record<string, AnyMember | Record<string, AnyMember>>

/** What the page sees of a whole contract. */
export type PageBridge<C> = {
  [G in keyof C]: C[G] extends AnyMember ? PageSide<C[G]> : { [M in keyof C[G]]: PageSide<C[G][M]> }
}

/** The one ordered way between a page and its host. */
export interface Channel {
  send(frame: Frame): void
  onFrame(listener: (frame: Frame) => void): void
  /** The host is gone: whatever still waits gets no answer any more. */
  onClosed(listener: () => void): void
  /** Blocks until the host has answered. */
  askBlocking(text: string): string
}

/** Requests, their answers and pushed events over one channel. Knows names, but not the contract. */
export class PageConnection {
  private readonly waiting = new Map<
    number,
    { name: string; resolve: (value: unknown) => void; reject: (error: Error) => void }
  >()
  private readonly listeners = new Map<string, { call: Listener }[]>()
  private lastId = 0
  private closed = false

  constructor(private readonly channel: Channel) {
    channel.onFrame((frame) => this.receive(frame))
    channel.onClosed(() => {
      this.closed = true
      for (const { name, reject } of this.waiting.values()) reject(hostGone(name))
      this.waiting.clear()
    })
  }

  ask(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.closed) return reject(hostGone(name))
      const id = (this.lastId += 1)
      const frame = encode(['ask', id, name, args])
      this.waiting.set(id, { name, resolve, reject })
      this.channel.send(frame)
    })
  }

  askBlocking(name: string, args: unknown[]): unknown {
    return (JSON.parse(this.channel.askBlocking(JSON.stringify([name, args]))) as unknown[])[0]
  }

  tell(name: string, args: unknown[]): void {
    if (!this.closed) this.channel.send(encode(['tell', name, args]))
  }

  /** Every call adds one more listener, the same function twice included. */
  listen(name: string, call: Listener): () => void {
    const entry = { call }
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), entry])
    return () => {
      this.listeners.set(name, this.listeners.get(name)?.filter((other) => other !== entry) ?? [])
    }
  }

  removeListeners(name: string): void {
    this.listeners.delete(name)
  }

  private receive(frame: Frame): void {
    const message = decode(frame)
    if (message[0] === 'push') {
      for (const { call } of this.listeners.get(message[1]) ?? []) runGuarded(call, message[2])
    } else if (message[0] === 'answer' || message[0] === 'failure') {
      const request = this.waiting.get(message[1])
      this.waiting.delete(message[1])
      if (message[0] === 'answer') request?.resolve(message[2])
      else request?.reject(new Error(message[2]))
    }
  }
}

/**
 * `own` holds, by name, what the page answers itself: values, local functions, and any member that does more
 * than its kind says.
 */
export function createBridgeClient<C extends Contract>(
  contract: C,
  connection: PageConnection,
  own: Record<string, unknown>,
): PageBridge<C> {
  const group = (members: Record<string, AnyMember>, prefix: string) =>
    Object.fromEntries(
      Object.entries(members).map(([key, member]) => {
        const name = prefix + key
        return [key, name in own ? own[name] : pageSide(name, member, connection, members, prefix)]
      }),
    )
  return Object.fromEntries(
    Object.entries(contract).map(([key, entry]) => [
      key,
      isMember(entry) ? group({ [key]: entry }, '')[key] : group(entry, `${key}.`),
    ]),
  ) as PageBridge<C>
}

export function isMember(entry: AnyMember | Record<string, AnyMember>): entry is AnyMember {
  return typeof entry.kind === 'string'
}

function pageSide(
  name: string,
  member: AnyMember,
  connection: PageConnection,
  siblings: Record<string, AnyMember>,
  prefix: string,
): unknown {
  switch (member.kind) {
    case 'request':
      return (...args: unknown[]) => connection.ask(name, args)
    case 'synchronous':
      return (...args: unknown[]) => connection.askBlocking(name, args)
    case 'oneway':
      return (...args: unknown[]) => connection.tell(name, args)
    case 'event':
      return (callback: Listener) => connection.listen(name, callback)
    case 'raw-event':
      return (callback: Listener) => connection.listen(name, withEvent(name, callback))
    case 'lasting-raw-event':
      return (callback: Listener) => void connection.listen(name, withEvent(name, callback))
    case 'remover':
      return () => {
        for (const [key, { kind }] of Object.entries(siblings)) {
          if (kind === 'event') connection.removeListeners(prefix + key)
        }
      }
    case 'value':
    case 'local':
      throw new Error(`The page has no ${name} of its own`)
  }
}

function withEvent(name: string, callback: Listener): Listener {
  return (...payload) => callback({ type: name } satisfies TransportEvent, ...payload)
}

/** A listener that fails must not keep the next one from its event; its error still surfaces. */
function runGuarded(call: Listener, payload: unknown[]): void {
  try {
    call(...payload)
  } catch (error) {
    queueMicrotask(() => {
      throw error
    })
  }
}

function hostGone(name: string): Error {
  return new Error(failureText(name, 'Orvella has stopped. Start it again to go on.'))
}
