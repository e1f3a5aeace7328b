import { useEffect, useRef } from 'react'

const checkEveryMs = 500

/** Loads more pages while the user is near the end of the list, or while the list doesn't fill the screen. */
export function useLoadMoreOnScroll(loadMore: () => unknown, isDisabled = false): void {
  const latest = useRef(loadMore)
  useEffect(() => void (latest.current = loadMore))

  useEffect(() => {
    const main = document.querySelector('.main-content')
    if (isDisabled || !main) return
    const check = () => {
      const { scrollTop, clientHeight, scrollHeight } = main
      const isNearEnd = (scrollTop + clientHeight) / scrollHeight > 0.8
      if (isNearEnd || scrollHeight <= clientHeight) latest.current()
    }
    main.addEventListener('scroll', check, { passive: true })
    const timer = setInterval(check, checkEveryMs)
    return () => {
      main.removeEventListener('scroll', check)
      clearInterval(timer)
    }
  }, [isDisabled])
}
