import type { Connection, Listener } from './connection'

/**
 * Delivers the results of signing in with a provider. The user may have left the sign-in screen before a result
 * arrives. So the host keeps each result until a listener has got it, and every new listener asks for it.
 */
export function signInEvents(connection: Connection) {
  const listeners = new Set<{ callback: Listener; served: boolean }>()

  const deliver = (to: typeof listeners, payload: unknown) => {
    if (to.size > 0) connection.tell('auth.callbackTaken', [])
    for (const listener of to) {
      listener.served = true
      listener.callback(payload)
    }
  }
  connection.listen('auth.onOAuthCallback', (payload) => deliver(new Set(listeners), payload))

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
