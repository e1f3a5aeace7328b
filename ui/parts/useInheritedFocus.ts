import { useEffect, useState, type RefObject } from 'react'

/** For an element that replaces another one, such as a spinner after a button: takes over its focus, if it had it. */
export function useInheritedFocus(successor: RefObject<HTMLElement | null>) {
  // Read while rendering, because the replaced element loses the focus before any effect runs.
  const [before] = useState(() => document.activeElement)
  useEffect(() => {
    if (before?.isConnected || document.activeElement !== document.body) return
    successor.current?.focus({ preventScroll: true })
  }, [before, successor])
}
