import type { KeyboardEvent } from 'react'

/**
 * For a field's `onKeyDown`: runs the action on Enter, but not on Shift+Enter, nor on the Enter that ends a Japanese or
 * Chinese word.
 */
export const onEnter = (action: () => unknown) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
  event.preventDefault()
  void action()
}
