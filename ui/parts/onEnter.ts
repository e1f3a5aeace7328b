import type { KeyboardEvent } from 'react'

/** For a field's `onKeyDown`. The Enter that ends a composed Japanese or Chinese word does nothing. */
export const onEnter = (action: () => unknown) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
  event.preventDefault()
  void action()
}
