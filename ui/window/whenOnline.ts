const RETRY_MS = 30_000

/**
 * Calls `again` once, as soon as the internet may be back. The browser only reports a lost network, not a router without
 * internet, so `again` is also called after half a minute. Returns a function that cancels this.
 */
export function whenOnline(again: () => void): () => void {
  const waiting = new AbortController()
  const run = () => {
    cancel()
    again()
  }
  const timer = setTimeout(run, RETRY_MS)
  const cancel = () => {
    clearTimeout(timer)
    waiting.abort()
  }
  window.addEventListener('online', run, { signal: waiting.signal })
  return cancel
}
