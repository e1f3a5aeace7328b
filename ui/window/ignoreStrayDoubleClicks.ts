const controls = 'a, button, input, select, textarea'

/** The control that the mouse has pressed last, except by the second click of a double-click. */
let clicked: Element | null = null

/**
 * Makes the page ignore the second click of a double-click if it would do something else than the first one. Many
 * people double-click everything. The first click may have opened another screen, closed a menu, or removed a picture,
 * so that another control is under the pointer. If it has opened a menu, the second click on the same button would
 * close it.
 */
export function ignoreStrayDoubleClicks(): void {
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    document.addEventListener(type, ignoreIfStray, true)
}

function ignoreIfStray(event: MouseEvent): void {
  const target = event.target as Element
  const control = target.closest('label') ?? target.closest(controls)
  if (event.detail < 2) {
    if (event.type === 'mousedown') clicked = control
  } else if (control && (control !== clicked || control.matches('button[aria-expanded]'))) {
    event.preventDefault()
    event.stopPropagation()
  }
}
