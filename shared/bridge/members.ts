/**
 * The kinds of members in the bridge contract. Each member is declared once, by one of the functions below: its value
 * tells the kind at run time, and its type tells the arguments and the answer. The page's client, the host's handler
 * table and the fake for tests are derived from this one declaration.
 */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- the members' functions have many different arguments
type AnyFunction = (...args: any[]) => unknown

export interface Member<K extends MemberKind, F> {
  readonly kind: K
  /** Never set. The compiler reads the member's arguments and answer from this field's type. */
  readonly signature?: F
}

export type MemberKind =
  'request' | 'synchronous' | 'oneway' | 'event' | 'raw-event' | 'lasting-raw-event' | 'remover'

/** The host answers asynchronously. If it fails, the page's promise rejects. */
export const request = <F extends AnyFunction>(): Member<'request', F> => ({ kind: 'request' })
/** Blocks the page until the host has answered. */
export const synchronous = <F extends AnyFunction>(): Member<'synchronous', F> => ({ kind: 'synchronous' })
/** The page sends the message and gets no answer. */
export const oneway = <F extends AnyFunction>(): Member<'oneway', F> => ({ kind: 'oneway' })
/** Listeners get the payload. Subscribing returns a function that removes the listener. */
export const event = <P extends unknown[]>(): Member<'event', P> => ({ kind: 'event' })
/** Listeners get an event object and then the payload. Subscribing returns a function that removes the listener. */
export const rawEvent = <P extends unknown[]>(): Member<'raw-event', P> => ({ kind: 'raw-event' })
/** Like `rawEvent`, but listeners can't be removed. */
export const lastingRawEvent = <P extends unknown[]>(): Member<'lasting-raw-event', P> => ({
  kind: 'lasting-raw-event',
})
/** Removes every listener of one event of its group. */
export const remover = (): Member<'remover', () => void> => ({ kind: 'remover' })

/** The first argument of listeners to raw events. */
export interface TransportEvent {
  readonly type: string
}

type Later<F> = F extends (...args: infer A) => infer R ? (...args: A) => Promise<Awaited<R>> : never

/** The type of a member in the page. */
export type PageSide<M> =
  M extends Member<'request', infer F>
    ? Later<F>
    : M extends Member<'synchronous' | 'oneway' | 'remover', infer F>
      ? F
      : M extends Member<'event', infer P extends unknown[]>
        ? (callback: (...payload: P) => void) => () => void
        : M extends Member<'raw-event', infer P extends unknown[]>
          ? (callback: (event: TransportEvent, ...payload: P) => void) => () => void
          : M extends Member<'lasting-raw-event', infer P extends unknown[]>
            ? (callback: (event: TransportEvent, ...payload: P) => void) => void
            : never
