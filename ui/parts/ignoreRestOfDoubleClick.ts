/**
 * Many people double-click on everything. The second half is meant for what they saw, not for what has
 * come up, or come free, under the pointer meanwhile: there it could close a dialog, or answer it.
 */
export function ignoreRestOfDoubleClick() {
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
