import type { HostConnection, Listener } from './pageConnection'

/**
 * Passes each sign-in result only to the newest listener: the open sign-in screen or, if the user has left that screen,
 * the window itself. The host keeps a result until a listener has got it, so the page asks for a waiting result each
 * time a listener is added.
 */
export function createSignInEvents(connection: HostConnection) {
  const listeners = new Set<{ callback: Listener }>()
  let deliveries = 0

  const deliver = (payload: unknown) => {
    const newest = [...listeners].at(-1)
    if (!newest) return
    deliveries += 1
    connection.tell('auth.callbackTaken', [])
    newest.callback(payload)
  }
  connection.listen('auth.onOAuthCallback', deliver)

  return {
    onOAuthCallback(callback: Listener): () => void {
      const listener = { callback }
      listeners.add(listener)
      const deliveriesBefore = deliveries
      connection.ask('auth.pendingCallback', []).then(
        (pending) => {
          // If a listener has got a result while the page waited for this answer, it was the same result. It must not
          // be delivered twice.
          if (pending && deliveries === deliveriesBefore) deliver(pending)
        },
        (error: unknown) => console.warn('[Bridge] No pending sign-in could be read:', error),
      )
      return () => void listeners.delete(listener)
    },
    removeOAuthListener: () => listeners.clear(),
  }
}
