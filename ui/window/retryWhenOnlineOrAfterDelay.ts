const RETRY_MS = 30_000

/**
 * Calls `retry` once, as soon as the internet may be back. The browser only reports when the network is back, not when
 * the router has internet again, so `retry` is called after half a minute at the latest. Returns a function that
 * cancels the call.
 */
export function retryWhenOnlineOrAfterDelay(retry: () => void): () => void {
  const waiting = new AbortController()
  const run = () => {
    cancel()
    retry()
  }
  const timer = setTimeout(run, RETRY_MS)
  const cancel = () => {
    clearTimeout(timer)
    waiting.abort()
  }
  window.addEventListener('online', run, { signal: waiting.signal })
  return cancel
}
