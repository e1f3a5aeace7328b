import { useEffect, type RefObject } from 'react'
import { useLocation } from 'react-router'
import { isDialogOpen } from '../parts/isDialogOpen'
import { screenScroller } from '../window/history/ScrollReset'

const scrollKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' '])

/**
 * Gives the content the focus, so that the keys for scrolling work there without a click. This happens when a screen
 * opens, and when such a key is pressed after the focused element has disappeared, such as a button of a card. If the
 * user has moved the focus with the keyboard, for example to a link in the sidebar, the focus stays there. A button
 * that has opened a dialog loses the focus, because the user has chosen the new screen in that dialog.
 */
export function useContentFocus(content: RefObject<HTMLElement | null>): void {
  const { key } = useLocation()
  useEffect(() => {
    const { activeElement } = document
    const isMovedByKeyboard = activeElement?.matches(':focus-visible:not([aria-haspopup="dialog"])')
    if (isMovedByKeyboard || activeElement?.closest('main, [role="dialog"]')) return
    if (content.current) focusUntilClick(content.current)
  }, [key, content])

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    let pressed: EventTarget | undefined
    // For a click in one of the host's menus, `event.target` is the element around all menus, which never disappears.
    const onPress = (event: PointerEvent) => void (pressed = event.composedPath()[0])
    document.addEventListener('pointerdown', onPress, { signal, capture: true })
    const onKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented || !scrollKeys.has(event.key) || isDialogOpen()) return
      const { activeElement, body } = document
      // Without a focused element, the browser scrolls the area that was clicked last, if it still exists.
      const isFocusLost = activeElement === body && !(pressed instanceof Node && pressed.isConnected)
      const scroller = screenScroller()
      if (scroller && (isFocusLost || activeElement === content.current)) focusUntilClick(scroller)
    }
    document.addEventListener('keydown', onKey, { signal })
    return () => listening.abort()
  }, [content])
}

/**
 * Gives the element the focus until the user clicks in it. After the click, the keys must scroll the smaller area that
 * the user has clicked, such as a TV's status.
 */
function focusUntilClick(element: HTMLElement): void {
  if (!element.hasAttribute('tabindex')) {
    element.tabIndex = -1
    const release = () => {
      element.blur()
      element.removeAttribute('tabindex')
    }
    element.addEventListener('pointerdown', release, { once: true })
  }
  element.focus({ preventScroll: true })
}
