/**
 * The functions below declare the members of `hostBridge`. At run time, a declaration has only the member's kind. The
 * arguments and the answer are in its type, for the compiler. The page's client, the host's handler table and the fake
 * for tests are all derived from these declarations.
 */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- the members' functions have many different arguments
type AnyFunction = (...args: any[]) => unknown

export interface Member<K extends MemberKind, F> {
  readonly kind: K
  /** Has no value. The compiler reads the member's arguments and answer from this field's type. */
  readonly signature?: F
}

export type MemberKind =
  'request' | 'synchronous' | 'oneway' | 'event' | 'raw-event' | 'unremovable-raw-event' | 'remover'

/** A request that the host answers asynchronously. If it fails, the page's promise rejects. */
export const request = <F extends AnyFunction>(): Member<'request', F> => ({ kind: 'request' })
/** A request that blocks the page until the host has answered. */
export const blockingRequest = <F extends AnyFunction>(): Member<'synchronous', F> => ({
  kind: 'synchronous',
})
/** A message from the page that gets no answer. */
export const oneWayMessage = <F extends AnyFunction>(): Member<'oneway', F> => ({ kind: 'oneway' })
/** An event whose listeners get only the payload. Adding a listener returns a function that removes it. */
export const event = <P extends unknown[]>(): Member<'event', P> => ({ kind: 'event' })
/**
 * An event whose listeners get an event object and then the payload. Adding a listener returns a function that removes
 * it.
 */
export const rawEvent = <P extends unknown[]>(): Member<'raw-event', P> => ({ kind: 'raw-event' })
/** An event whose listeners get an event object and then the payload. Listeners can't be removed. */
export const unremovableRawEvent = <P extends unknown[]>(): Member<'unremovable-raw-event', P> => ({
  kind: 'unremovable-raw-event',
})
/** A function of the page that removes all listeners of one event. */
export const listenerRemover = (): Member<'remover', () => void> => ({ kind: 'remover' })

/** The first argument of listeners to raw events. */
export interface TransportEvent {
  readonly type: string
}

type Asynchronous<F> = F extends (...args: infer A) => infer R ? (...args: A) => Promise<Awaited<R>> : never

/** The type that a member has in the page's `hostBridge`. */
export type PageSide<M> =
  M extends Member<'request', infer F>
    ? Asynchronous<F>
    : M extends Member<'synchronous' | 'oneway' | 'remover', infer F>
      ? F
      : M extends Member<'event', infer P extends unknown[]>
        ? (callback: (...payload: P) => void) => () => void
        : M extends Member<'raw-event', infer P extends unknown[]>
          ? (callback: (event: TransportEvent, ...payload: P) => void) => () => void
          : M extends Member<'unremovable-raw-event', infer P extends unknown[]>
            ? (callback: (event: TransportEvent, ...payload: P) => void) => void
            : never
