import type { KeyboardEvent } from 'react'

/** For a field's `onKeyDown`: runs the action on Enter, but not on Shift+Enter. */
export const onEnter = (action: () => unknown) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.shiftKey) return
  event.preventDefault()
  void action()
}
