import { useLayoutEffect } from 'react'

/** Shows a screen from its top when a trigger changes, also when it grows to its full height only a moment later. */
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
    // eslint-disable-next-line react-hooks/exhaustive-deps -- the caller says when
  }, triggers)
}
