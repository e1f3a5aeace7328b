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
    const element = content.current
    if (!element) return
    element.tabIndex = -1
    element.focus({ preventScroll: true })
    // If the content kept the focus after a click into a smaller scrollable area, such as a TV's status, the keys
    // wouldn't scroll that area.
    const release = () => {
      element.blur()
      element.removeAttribute('tabindex')
    }
    element.addEventListener('pointerdown', release, { once: true })
  }, [key, content])
}
