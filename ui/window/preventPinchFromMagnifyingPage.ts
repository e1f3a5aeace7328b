/**
 * Prevents the browser from magnifying the whole page when the user pinches on a trackpad or touch screen, for example
 * over a picture that can't be zoomed. Most buttons would then be out of sight, and pinching back over a grid would
 * only zoom the grid.
 */
export function preventPinchFromMagnifyingPage(): void {
  document.documentElement.style.touchAction = 'pan-x pan-y'

  // Browsers report a pinch on a trackpad as wheel events with the control key. If the user really holds this key,
  // other events have it, too. Such a zoom isn't prevented: the browser then only enlarges texts and controls, and all
  // of them stay in sight.
  let isControlKeyHeld = false
  for (const type of ['keydown', 'keyup', 'pointermove'] as const)
    window.addEventListener(type, ({ ctrlKey }) => (isControlKeyHeld = ctrlKey), true)
  const onWheel = (event: WheelEvent) => {
    if (event.ctrlKey && !isControlKeyHeld) event.preventDefault()
  }
  // Grids of pictures handle a pinch themselves, unless its event was already prevented. They listen on the document,
  // so they get each event before this listener on the window.
  window.addEventListener('wheel', onWheel, { passive: false })
}
