import { useRef, type MouseEvent } from 'react'

/** The longest time between the two clicks of a double-click, in milliseconds. Most systems allow less. */
const longestDoubleClickMs = 1000

/**
 * Returns event handlers for an element that ignores the second click of a double-click if the first click was on
 * something else. Many people double-click everything, and the first click may have closed a dialog above the element,
 * or opened the element's screen.
 */
export function useIgnoreDoubleClickFromElsewhere() {
  const lastClickAt = useRef(-Infinity)
  const onMouse = (event: MouseEvent) => {
    const { detail: clickCount, timeStamp } = event
    if (clickCount < 2 || timeStamp - lastClickAt.current < longestDoubleClickMs)
      lastClickAt.current = timeStamp
    else event.stopPropagation()
  }
  return { onClickCapture: onMouse, onDoubleClickCapture: onMouse }
}
