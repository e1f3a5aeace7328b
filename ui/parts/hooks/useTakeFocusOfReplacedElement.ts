import { useLayoutEffect, useState, type RefObject } from 'react'

/**
 * Gives an element the focus if it replaces a focused one, for example a spinner that replaces a button. Only works
 * when the component first appears.
 */
export function useTakeFocusOfReplacedElement(element: RefObject<HTMLElement | null>): void {
  // Looks up the focused element while rendering, because the replaced element loses the focus before any effect runs.
  const [before] = useState(() => document.activeElement)
  // This is a layout effect, because it runs before the browser handles the next key press. So the new element already
  // gets that key.
  useLayoutEffect(() => {
    if (before?.isConnected || document.activeElement !== document.body) return
    element.current?.focus({ preventScroll: true })
  }, [before, element])
}
