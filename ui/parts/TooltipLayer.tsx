import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import styles from './TooltipLayer.module.css'

const tooltipId = 'app-tooltip'

interface TooltipAttributes {
  'data-tooltip-id'?: string
  'data-tooltip-name'?: string
  'data-tooltip-content'?: string
}

/** The attributes that give a control a tooltip: `<button {...tooltipAttributes('Settings')}>`. */
export function tooltipAttributes(text: string | undefined): TooltipAttributes {
  return text ? { 'data-tooltip-id': tooltipId, 'data-tooltip-content': text } : {}
}

/**
 * The attributes for a tooltip with the text `hint`. If the control doesn't show the whole name, the tooltip starts
 * with the name.
 */
export function nameTooltipAttributes(name: string | undefined, hint?: string): TooltipAttributes {
  return name
    ? { 'data-tooltip-id': tooltipId, 'data-tooltip-name': name, ...tooltipAttributes(hint) }
    : tooltipAttributes(hint)
}

const isTextCutOff = (control: Element) =>
  [control, ...control.querySelectorAll('*')].some((part) =>
    part instanceof HTMLSelectElement
      ? isSelectedOptionCutOff(part)
      : part.textContent &&
        (part.scrollWidth > part.clientWidth || part.scrollHeight > part.clientHeight + 4),
  )

/**
 * Measures the text of the selected option, because a select's `scrollWidth` doesn't show whether this text is cut off.
 */
function isSelectedOptionCutOff(select: HTMLSelectElement): boolean {
  const { font, paddingLeft, paddingRight } = getComputedStyle(select)
  const pen = document.createElement('canvas').getContext('2d')!
  pen.font = font
  const { width } = pen.measureText(select.selectedOptions[0]?.text ?? '')
  return width > select.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight)
}

interface Shown {
  control: Element
  text: string
}

/**
 * Shows the tooltips of all controls that have the attributes from `tooltipAttributes(…)`. Render it once per window.
 */
export function TooltipLayer() {
  const [shown, setShown] = useState<Shown | null>(null)
  const bubble = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let waiting: number | undefined
    let touched: Element | null = null
    let clickedAt: PointerEvent | null = null
    /** True while a key that moves the focus is pressed. */
    let isFocusKeyPressed = false

    const hide = () => {
      window.clearTimeout(waiting)
      setShown(null)
    }
    const showFor = (target: EventTarget | null, delay: number) => {
      const control = target instanceof Element ? target.closest(`[data-tooltip-id="${tooltipId}"]`) : null
      if (control === touched) return
      touched = control
      hide()
      if (!control) return
      const hint = control.getAttribute('data-tooltip-content') ?? ''
      const name = control.getAttribute('data-tooltip-name')
      const text = name && !hint.includes(name) && isTextCutOff(control) ? `${name}\n${hint}`.trim() : hint
      if (text) waiting = window.setTimeout(() => setShown({ control, text }), delay)
    }
    const onPointer = ({ pointerType, target, screenX, screenY }: PointerEvent) => {
      // Ignores a pointer that hasn't moved since a click: the click may have opened a dialog, with a new control under
      // the pointer.
      const isResting = screenX === clickedAt?.screenX && screenY === clickedAt.screenY
      if (pointerType !== 'touch' && !isResting) showFor(target, 450)
    }
    // Shows a tooltip on focus only if the user has moved the focus by keyboard, not if an opening dialog has taken it.
    const onFocus = (event: FocusEvent) => isFocusKeyPressed && showFor(event.target, 0)
    const onKey = (event: KeyboardEvent) => {
      isFocusKeyPressed = event.type === 'keydown' && !event.altKey && /^(Tab|Arrow)/.test(event.key)
    }

    const listening = new AbortController()
    const options = { capture: true, passive: true, signal: listening.signal }
    for (const moving of ['pointerover', 'pointermove'] as const)
      document.addEventListener(moving, onPointer, options)
    document.addEventListener('pointerdown', (event) => (clickedAt = event), options)
    document.addEventListener('focusin', onFocus, options)
    document.addEventListener('keydown', onKey, options)
    document.addEventListener('keyup', onKey, options)
    for (const leaving of ['pointerdown', 'focusout', 'keydown', 'wheel', 'scroll'])
      document.addEventListener(leaving, hide, options)
    document.documentElement.addEventListener('pointerleave', hide, { signal: listening.signal })
    return () => {
      listening.abort()
      window.clearTimeout(waiting)
    }
  }, [])

  useLayoutEffect(() => {
    const element = bubble.current
    if (!shown || !element) return
    const control = shown.control.getBoundingClientRect()
    const own = element.getBoundingClientRect()
    const left = control.left + (control.width - own.width) / 2
    const above = control.top - own.height - 8
    element.style.left = `${Math.max(8, Math.min(left, window.innerWidth - own.width - 8))}px`
    element.style.top = `${above < 8 ? control.bottom + 8 : above}px`
  }, [shown])

  if (!shown?.control.isConnected) return null
  return (
    <div ref={bubble} id={tooltipId} role="tooltip" className={styles.tooltip}>
      {shown.text}
    </div>
  )
}
