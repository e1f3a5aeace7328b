import { useEffect } from 'react'

/**
 * For what takes the place of other controls. `shown` is false while nothing does, and another value for each thing
 * that comes up, such as a wizard's page. Many people double-click on everything, and mean what they saw, not what
 * has come up, or come free, under the pointer meanwhile: there the second click could close a dialog, or answer it.
 */
export function useOneClick(shown: unknown = true) {
  useEffect(() => {
    if (shown === false) return
    ignoreRestOfDoubleClick()
    return ignoreRestOfDoubleClick
  }, [shown])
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
