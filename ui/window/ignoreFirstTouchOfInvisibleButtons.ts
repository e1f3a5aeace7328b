/**
 * Makes a finger touch what is below an invisible button, such as the picture that the button is on. Many buttons only
 * appear while the pointer is over a picture or a row. A finger doesn't hover first, so it would press "Remove" or
 * "Make Primary" before the user has seen the button. The first touch shows the button, and the next one presses it.
 */
export function ignoreFirstTouchOfInvisibleButtons(): void {
  let last: HTMLElement | null = null
  const restore = () => last?.style.removeProperty('pointer-events')
  const onPress = ({ pointerType, target }: PointerEvent) => {
    restore()
    const touched = pointerType === 'touch' && target instanceof Element ? findInvisibleGroup(target) : null
    // When the finger is lifted, browsers look for the touched element again. They don't find this one without pointer
    // events, so it isn't clicked. The second touch counts even if the button is invisible again: some browsers hide it
    // while the mouse pointer is elsewhere.
    if (touched !== last) touched?.style.setProperty('pointer-events', 'none')
    last = touched
  }
  window.addEventListener('pointerdown', onPress, true)
  for (const end of ['click', 'contextmenu', 'pointercancel'] as const)
    window.addEventListener(end, restore, true)
}

/** Returns the touched button or the element around it that makes it invisible. Null if the button is visible. */
function findInvisibleGroup(touched: Element): HTMLElement | null {
  let group: HTMLElement | null = touched.closest('button')
  while (group && getComputedStyle(group).opacity !== '0') group = group.parentElement
  return group
}
