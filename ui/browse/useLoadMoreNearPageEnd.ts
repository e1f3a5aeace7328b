import { useEffect, useRef } from 'react'

const checkEveryMs = 500
/** The pause after a page that couldn't be loaded, in milliseconds. */
const retryAfterMs = 10_000

interface LoadMoreOptions {
  /** True while a page is loading, and after the last page. */
  isDisabled: boolean
  /** True if the last attempt has failed. The next one then follows after `retryAfterMs`, and not earlier. */
  pausesBeforeRetry?: boolean
}

/**
 * Loads the next page of the screen's list when the user has seen most of the list, or when the list doesn't fill the
 * screen.
 */
export function useLoadMoreNearPageEnd(
  loadMore: () => unknown,
  { isDisabled, pausesBeforeRetry = false }: LoadMoreOptions,
): void {
  const latest = useRef(loadMore)
  useEffect(() => void (latest.current = loadMore))

  useEffect(() => {
    const main = document.querySelector('.main-content')
    if (isDisabled || !main) return
    const check = () => {
      const { scrollTop, clientHeight, scrollHeight } = main
      const below = scrollHeight - scrollTop - clientHeight
      if (below < Math.max(240, 0.2 * scrollHeight)) latest.current()
    }
    const timer = setInterval(check, pausesBeforeRetry ? retryAfterMs : checkEveryMs)
    if (!pausesBeforeRetry) main.addEventListener('scroll', check, { passive: true })
    return () => {
      main.removeEventListener('scroll', check)
      clearInterval(timer)
    }
  }, [isDisabled, pausesBeforeRetry])
}
