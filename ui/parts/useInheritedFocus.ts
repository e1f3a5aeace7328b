import { useEffect, useState, type RefObject } from 'react'

/** For what takes the place of something else, such as a spinner of a button: gets the focus if that one had it. */
export function useInheritedFocus(successor: RefObject<HTMLElement | null>) {
  // Read while rendering: an element that is removed loses the focus before any effect runs.
  const [before] = useState(() => document.activeElement)
  useEffect(() => {
    if (before?.isConnected || document.activeElement !== document.body) return
    successor.current?.focus({ preventScroll: true })
  }, [before, successor])
}
