import { useEffect, type RefObject } from 'react'
import { useLocation } from 'react-router'

/**
 * Gives the content the focus when a screen opens, so that the keys for scrolling work there without a click. If the
 * user moves the focus with the keyboard, for example through the sidebar, it stays where it is.
 */
export function useContentFocus(content: RefObject<HTMLElement | null>): void {
  const { key } = useLocation()
  useEffect(() => {
    const { activeElement } = document
    if (activeElement?.matches(':focus-visible') || activeElement?.closest('main, [role="dialog"]')) return
    content.current?.focus({ preventScroll: true })
  }, [key, content])
}
