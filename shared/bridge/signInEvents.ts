import type { HostConnection, Listener } from './pageConnection'

/**
 * Passes each result of signing in with a provider to one listener only: the open sign-in screen or, if the user has
 * left that screen, the window itself. The host keeps a result until a listener has got it, so every new listener asks
 * for a waiting result.
 */
export function createSignInEvents(connection: HostConnection) {
  const listeners = new Set<{ callback: Listener; served: boolean }>()

  const deliver = (to: typeof listeners, payload: unknown) => {
    if (to.size > 0) connection.tell('auth.callbackTaken', [])
    for (const listener of to) {
      listener.served = true
      listener.callback(payload)
    }
  }
  connection.listen('auth.onOAuthCallback', (payload) => deliver(new Set([...listeners].slice(-1)), payload))

  return {
    onOAuthCallback(callback: Listener): () => void {
      const listener = { callback, served: false }
      listeners.add(listener)
      connection.ask('auth.pendingCallback', []).then(
        (pending) => {
          if (pending && listeners.has(listener) && !listener.served) deliver(new Set([listener]), pending)
        },
        (error: unknown) => console.warn('[Bridge] No pending sign-in could be read:', error),
      )
      return () => void listeners.delete(listener)
    },
    removeOAuthListener: () => listeners.clear(),
  }
}
