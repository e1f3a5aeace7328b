import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react'
import { useIgnoreDoubleClickAfterChange } from './useIgnoreDoubleClickAfterChange'

const reachable =
  'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/** The open dialogs, the topmost last. */
const panels: HTMLElement[] = []

/** For each dialog, the element that had the focus before it opened. */
const openers = new WeakMap<Element, Element | null>()

/**
 * While active, keeps the focus inside the panel. Afterwards, the element that had the focus before gets it back. Also
 * ignores the second click of the double-click that has opened the panel.
 */
export function useModalFocus(
  panel: RefObject<HTMLElement | null>,
  active: boolean,
  onEscape?: () => void,
): void {
  // Looks up the focused element while rendering, because a child with `autoFocus` takes the focus before any effect
  // runs. If the button that opened this dialog was disabled by the click, it has lost the focus. The focus then
  // returns to the dialog around that button.
  const [before] = useState(() => {
    const { activeElement, body } = document
    return activeElement === body ? (panels.at(-1) ?? body) : activeElement
  })
  const inside = useRef<Element | null>(null)
  const escape = useRef(onEscape)
  useLayoutEffect(() => {
    escape.current = onEscape
  })

  useLayoutEffect(() => {
    const element = panel.current
    if (!active || !element) return
    panels.push(element)
    openers.set(element, before)
    if (!element.contains(document.activeElement)) focusWithoutScrolling(inside.current ?? element)

    const onKey = (event: KeyboardEvent) => {
      if (panels.at(-1) !== element || event.defaultPrevented) return
      if (event.key === 'Escape') {
        // Prevents Escape from also clearing the selection below the dialog.
        event.preventDefault()
        escape.current?.()
      }
      if (event.key === 'Tab') keepTabInside(element, event)
    }
    document.addEventListener('keydown', onKey)
    const stopMovingFocus = moveFocusFromRemovedControls(element)
    return () => {
      document.removeEventListener('keydown', onKey)
      stopMovingFocus()
      panels.splice(panels.indexOf(element), 1)
      if (element.contains(document.activeElement)) inside.current = document.activeElement
    }
  }, [panel, active, before])

  useIgnoreDoubleClickAfterChange(active)

  // Gives the focus back in a normal effect. The cleanup of a layout effect would run too early, because React restores
  // the old focus after it has updated the page.
  useEffect(() => {
    const element = panel.current
    if (!active || !element) return
    return () => {
      const current = document.activeElement
      if (element.contains(current) || current === document.body)
        focusWithoutScrolling(controlOrItsOpener(before))
    }
  }, [panel, active, before])
}

/** Returns the control. If the control is in a dialog that has closed, returns the control that opened that dialog. */
function controlOrItsOpener(control: Element | null): Element | null {
  for (let area = control; area; area = area.parentElement) {
    const opener = openers.get(area)
    if (opener && !panels.some((panel) => panel === area)) return controlOrItsOpener(opener)
  }
  return control
}

/** The visible controls in an area, in the order in which the Tab key reaches them. */
export function focusableControlsIn(area: HTMLElement): HTMLElement[] {
  // Of the radio buttons with the same name, the Tab key only reaches the chosen one.
  const chosen = [...area.querySelectorAll('[type="radio"]:checked')].map((radio) =>
    radio.getAttribute('name'),
  )
  const isPassedOver = (control: HTMLElement) =>
    control.matches('[type="radio"]:not(:checked)') && chosen.includes(control.getAttribute('name'))
  return [...area.querySelectorAll<HTMLElement>(reachable)].filter(
    (control) => control.tabIndex >= 0 && (control.checkVisibility?.() ?? true) && !isPassedOver(control),
  )
}

function keepTabInside(panel: HTMLElement, event: KeyboardEvent) {
  const controls = focusableControlsIn(panel)
  const edge = event.shiftKey ? controls[0] : controls.at(-1)
  const current = document.activeElement
  if (current !== edge && current !== panel && panel.contains(current)) return
  if (current === panel && !event.shiftKey && edge) return
  event.preventDefault()
  // Tab moves the focus from the dialog's last control to the first, and Shift+Tab back. `preventScroll` isn't set,
  // because the browser may have to scroll to the new control.
  ;((event.shiftKey ? controls.at(-1) : controls[0]) ?? panel).focus()
}

/**
 * If an action removes the focused control, for example "Remove" on a photo, the next item gets the focus, so that Tab
 * doesn't start again at the dialog's first control. Returns a function that stops this.
 */
function moveFocusFromRemovedControls(panel: HTMLElement): () => void {
  let last: Element | null = null
  const onFocus = ({ target }: FocusEvent) => {
    // Only controls that were reached by keyboard count. After a mouse click, the user doesn't expect the next key to
    // press a button of the next item.
    last = target instanceof Element && target.matches(':focus-visible') ? target : null
  }
  const observer = new MutationObserver((changes) => {
    if (!last || last.isConnected || document.activeElement !== document.body) return
    const removal = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(last)))
    const neighbour = [removal?.nextSibling, removal?.previousSibling].find((node) => node?.isConnected)
    focusWithoutScrolling(focusableControlsIn(panel).find((control) => neighbour?.contains(control)) ?? panel)
  })
  panel.addEventListener('focusin', onFocus)
  observer.observe(panel, { childList: true, subtree: true })
  return () => {
    panel.removeEventListener('focusin', onFocus)
    observer.disconnect()
  }
}

function focusWithoutScrolling(element: Element | null) {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
}
