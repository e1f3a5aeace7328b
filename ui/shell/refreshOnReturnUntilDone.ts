import { retryWhenOnlineOrAfterDelay } from '../window/retryWhenOnlineOrAfterDelay'

const refreshEveryMs = 60_000
/** If the user hasn't used the window for this long, they may have changed something on another device. */
const shortestPauseMs = 15_000

/**
 * Calls `tryToRefresh` when the user returns to the window, or uses the window again after a pause, for example because
 * they have used their phone. This happens at most once a minute, so after a second return within a minute, the call
 * waits until the minute is over. If `tryToRefresh` returns false, it is called again until it returns true or the
 * window is hidden, because the network of a laptop that wakes up may come back late. Returns a function that stops all
 * of this.
 */
export function refreshOnReturnUntilDone(tryToRefresh: () => Promise<boolean>): () => void {
  const listening = new AbortController()
  let lastRefreshAt = 0
  let lastUseAt = Date.now()
  let cancel = () => {}
  let postponed: number | undefined
  const onReturn = () => {
    lastUseAt = Date.now()
    refreshOrPostpone()
  }
  const refreshOrPostpone = () => {
    const now = Date.now()
    window.clearTimeout(postponed)
    if (document.hidden) return
    const waitMs = lastRefreshAt + refreshEveryMs - now
    if (waitMs > 0) {
      postponed = window.setTimeout(refreshOrPostpone, waitMs)
      return
    }
    lastRefreshAt = now
    cancel()
    cancel = repeatUntilDone(async () => {
      if (!document.hidden) return tryToRefresh()
      // The refresh has failed so far, so the user's next return to the window must start it again, even within a
      // minute.
      lastRefreshAt = 0
      return true
    }, 'now')
  }
  const onUse = () => {
    if (Date.now() - lastUseAt < shortestPauseMs) lastUseAt = Date.now()
    else onReturn()
  }
  const options = { signal: listening.signal, passive: true }
  window.addEventListener('focus', onReturn, options)
  document.addEventListener('visibilitychange', onReturn, options)
  for (const type of ['pointermove', 'keydown']) window.addEventListener(type, onUse, options)
  return () => {
    listening.abort()
    window.clearTimeout(postponed)
    cancel()
  }
}

/**
 * Calls `task` until it returns true, each time when the internet may be back. `firstCall` says whether the first call
 * waits for this, too. Returns a function that stops the calls.
 */
export function repeatUntilDone(task: () => Promise<boolean>, firstCall: 'now' | 'later'): () => void {
  let isStopped = false
  let cancel = () => {}
  const runLater = () => {
    if (!isStopped) cancel = retryWhenOnlineOrAfterDelay(() => void run())
  }
  const run = async () => {
    if (!(await task().catch(() => false))) runLater()
  }
  if (firstCall === 'now') void run()
  else runLater()
  return () => {
    isStopped = true
    cancel()
  }
}
