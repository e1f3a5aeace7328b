import { useEffect } from 'react'

/**
 * For what takes the place of other controls. Many people double-click on everything, and mean what they saw, not what
 * has come up, or come free, under the pointer meanwhile: there the second click could close a dialog, or answer it.
 */
export function useOneClick(isShown = true) {
  useEffect(() => {
    if (!isShown) return
    ignoreRestOfDoubleClick()
    return ignoreRestOfDoubleClick
  }, [isShown])
}

function ignoreRestOfDoubleClick() {
  const onPress = (event: MouseEvent) => {
    if (event.detail < 2) return stop()
    // Without this the focus would go as well.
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
