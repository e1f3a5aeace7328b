import { useEffect } from 'react'

/**
 * Ignores the second click of a double-click when new controls have appeared under the pointer. Many people
 * double-click everything, and the second click could close or answer a dialog that the first click has opened. Pass a
 * new `visibleControlsKey` whenever the controls change, such as the page of a wizard, and false while none are
 * visible.
 */
export function useIgnoreDoubleClickAfterChange(visibleControlsKey: unknown = true): void {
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
