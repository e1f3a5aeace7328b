import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react'
import { useOneClick } from './useOneClick'

const reachable =
  'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/** Panels that hold the focus now, the topmost last. */
const panels: HTMLElement[] = []

/** What had the focus before each panel was opened. */
const openers = new WeakMap<Element, Element | null>()

/** While active, the panel takes the focus, keeps it, and gives it back to where it came from. */
export function useModalFocus(panel: RefObject<HTMLElement | null>, active: boolean, onEscape?: () => void) {
  // Read while rendering: a child with autoFocus has taken the focus before any effect runs.
  const [before] = useState(() => document.activeElement)
  const inside = useRef<Element | null>(null)
  const escape = useRef(onEscape)
  useEffect(() => {
    escape.current = onEscape
  })

  useLayoutEffect(() => {
    const element = panel.current
    if (!active || !element) return
    panels.push(element)
    openers.set(element, before)
    if (!element.contains(document.activeElement)) focus(inside.current ?? element)

    const onKey = (event: KeyboardEvent) => {
      if (panels.at(-1) !== element || event.defaultPrevented) return
      if (event.key === 'Escape') escape.current?.()
      if (event.key === 'Tab') keepInside(element, event)
    }
    document.addEventListener('keydown', onKey)
    return () => {
      document.removeEventListener('keydown', onKey)
      panels.splice(panels.indexOf(element), 1)
      if (element.contains(document.activeElement)) inside.current = document.activeElement
    }
  }, [panel, active, before])

  useOneClick(active)

  // Not while React changes the page: it would put the focus back to where it was.
  useEffect(() => {
    const element = panel.current
    if (!active || !element) return
    return () => {
      const current = document.activeElement
      if (element.contains(current) || current === document.body) focus(stillThere(before))
    }
  }, [panel, active, before])
}

/** For a control of a panel that has been closed meanwhile: what that panel was opened from. */
function stillThere(control: Element | null): Element | null {
  for (let area = control; area; area = area.parentElement) {
    const opener = openers.get(area)
    if (opener && !panels.some((panel) => panel === area)) return stillThere(opener)
  }
  return control
}

/** What the Tab key reaches, in its order. */
export const controlsIn = (area: HTMLElement): HTMLElement[] =>
  [...area.querySelectorAll<HTMLElement>(reachable)].filter(
    (control) => control.tabIndex >= 0 && (control.checkVisibility?.() ?? true),
  )

function keepInside(panel: HTMLElement, event: KeyboardEvent) {
  const controls = controlsIn(panel)
  const edge = event.shiftKey ? controls[0] : controls.at(-1)
  const current = document.activeElement
  if (current !== edge && current !== panel && panel.contains(current)) return
  if (current === panel && !event.shiftKey && edge) return
  event.preventDefault()
  // The other end of a long list may be out of sight.
  ;((event.shiftKey ? controls.at(-1) : controls[0]) ?? panel).focus()
}

function focus(element: Element | null) {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
}
