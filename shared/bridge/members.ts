/**
 * The kinds of members a contract is made of. A member is declared once, by one call below: the value says at
 * run time what it is, its type says what it takes and gives. The page's client, the host's handler table and
 * the fake for tests are all derived from the same table.
 */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any function fits, whatever it takes
type AnyFunction = (...args: any[]) => unknown

export interface Member<K extends MemberKind, F> {
  readonly kind: K
  /** Never there at run time; carries the type. */
  readonly signature?: F
}

export type MemberKind =
  | 'request'
  | 'synchronous'
  | 'oneway'
  | 'event'
  | 'raw-event'
  | 'lasting-raw-event'
  | 'remover'
  | 'value'
  | 'local'

/** The host answers later; a failure rejects. */
export const request = <F extends AnyFunction>(): Member<'request', F> => ({ kind: 'request' })
/** Blocks the page until the host has answered. */
export const synchronous = <F extends AnyFunction>(): Member<'synchronous', F> => ({ kind: 'synchronous' })
/** Sent without waiting for anything. */
export const oneway = <F extends AnyFunction>(): Member<'oneway', F> => ({ kind: 'oneway' })
/** Listeners get the payload; subscribing answers a remover. */
export const event = <P extends unknown[]>(): Member<'event', P> => ({ kind: 'event' })
/** Listeners get an event object first and the payload second; subscribing answers a remover. */
export const rawEvent = <P extends unknown[]>(): Member<'raw-event', P> => ({ kind: 'raw-event' })
/** As a raw event, but nobody can unsubscribe: the listener lasts as long as the page. */
export const lastingRawEvent = <P extends unknown[]>(): Member<'lasting-raw-event', P> => ({
  kind: 'lasting-raw-event',
})
/** Removes every listener of one event of its group. */
export const remover = (): Member<'remover', () => void> => ({ kind: 'remover' })
/** Read once, when the page loads. */
export const value = <T>(): Member<'value', T> => ({ kind: 'value' })
/** Answered inside the page. */
export const local = <F extends AnyFunction>(): Member<'local', F> => ({ kind: 'local' })

/** What the transport puts first when it calls a raw listener. */
export interface TransportEvent {
  readonly type: string
}

type Later<F> = F extends (...args: infer A) => infer R ? (...args: A) => Promise<Awaited<R>> : never

/** What the page sees of a member. */
export type PageSide<M> =
  M extends Member<'request', infer F>
    ? Later<F>
    : M extends Member<'synchronous' | 'oneway' | 'remover' | 'local', infer F>
      ? F
      : M extends Member<'event', infer P extends unknown[]>
        ? (callback: (...payload: P) => void) => () => void
        : M extends Member<'raw-event', infer P extends unknown[]>
          ? (callback: (event: TransportEvent, ...payload: P) => void) => () => void
          : M extends Member<'lasting-raw-event', infer P extends unknown[]>
            ? (callback: (event: TransportEvent, ...payload: P) => void) => void
            : M extends Member<'value', infer T>
              ? T
              : never
