import { useEffect } from 'react'

/**
 * Ignores the second click of a double-click after the first one has changed what is under the pointer.
 * `ignoreStrayDoubleClicks` does this if another control is there now. This hook is for a control that stays there but
 * does something else after the first click, such as "Next Step" in a wizard, and for the backdrop of a new dialog.
 * Pass a new `visibleControlsKey` whenever the controls change, such as the page of a wizard, and false while none are
 * visible.
 */
export function useIgnoreDoubleClickAfterChange(visibleControlsKey: unknown): void {
  useEffect(() => {
    if (visibleControlsKey === false) return
    ignoreRestOfDoubleClick()
    return ignoreRestOfDoubleClick
  }, [visibleControlsKey])
}

function ignoreRestOfDoubleClick() {
  const onPress = (event: MouseEvent) => {
    if (event.detail < 2) return stop()
    // Prevents the click, and also keeps it from moving the focus.
    event.preventDefault()
    event.stopPropagation()
  }
  const stop = () => {
    document.removeEventListener('mousedown', onPress, true)
    document.removeEventListener('click', onPress, true)
  }
  document.addEventListener('mousedown', onPress, true)
  document.addEventListener('click', onPress, true)
}
