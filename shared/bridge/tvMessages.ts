import type { HostConnection, Listener } from './pageConnection'

/**
 * Messages from a TV can be long, such as its art list. So the host forwards them only while the page has a listener.
 */
export function createTvMessageEvents(
  connection: HostConnection,
  listen: (callback: Listener) => () => void,
) {
  const listeners = new Set<object>()
  const tellHost = () => connection.tell('page.hearsTvMessages', [listeners.size > 0])
  return {
    onMessage(callback: Listener): () => void {
      const stop = listen(callback)
      const listener = {}
      listeners.add(listener)
      if (listeners.size === 1) tellHost()
      return () => {
        stop()
        if (listeners.delete(listener) && listeners.size === 0) tellHost()
      }
    },
  }
}
