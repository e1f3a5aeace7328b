import { useLayoutEffect } from 'react'
import { useLocation } from 'react-router'

/** A new screen starts at its top, also when it grows to its full height only a moment later. */
export function ScrollReset() {
  const { pathname, search } = useLocation()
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
  }, [pathname, search])
  return null
}
