import { useLayoutEffect } from 'react'

/**
 * Scrolls a screen to its top when a trigger changes. Does so several times, because the screen may still be growing.
 */
export function useMainScrollReset(...triggers: unknown[]): void {
  useLayoutEffect(() => {
    const toTop = () => document.querySelector('.main-content')?.scrollTo(0, 0)
    toTop()
    let frame = requestAnimationFrame(() => {
      toTop()
      frame = requestAnimationFrame(toTop)
    })
    const timer = setTimeout(toTop)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
    // eslint-disable-next-line react-hooks/exhaustive-deps -- the caller chooses the triggers
  }, triggers)
}
