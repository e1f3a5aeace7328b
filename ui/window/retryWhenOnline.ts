const RETRY_MS = 30_000

/**
 * Calls `retry` once, as soon as the internet may be back. The browser only reports a lost network, not a router without
 * internet, so `retry` is also called after half a minute. Returns a function that cancels this.
 */
export function retryWhenOnline(retry: () => void): () => void {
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
