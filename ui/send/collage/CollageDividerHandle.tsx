import { useEffect, useRef, type KeyboardEvent, type PointerEvent, type SyntheticEvent } from 'react'
import type { CollageGrip } from '../../../shared/collageLayouts'
import { joinClassNames } from '../../parts/joinClassNames'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import type { CollageActions } from './state/useCollageActions'
import styles from './CollageDividerHandle.module.css'

interface CollageDividerHandleProps {
  grip: CollageGrip
  /** The width of the preview before it is zoomed, in CSS pixels. */
  canvasWidth: number
  disabled: boolean
  actions: CollageActions
}

const stopPropagation = (event: SyntheticEvent) => event.stopPropagation()

/** A handle with which the user moves the gap between photos. */
export function CollageDividerHandle({ grip, canvasWidth, disabled, actions }: CollageDividerHandleProps) {
  const drag = useDividerDrag(grip, canvasWidth, actions)
  const isVertical = grip.orientation === 'vertical'
  const onKeyDown = (event: KeyboardEvent) => {
    const [back, on] = isVertical ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown']
    if (event.key !== back && event.key !== on) return
    event.preventDefault()
    actions.nudgeDivider(grip, event.key === on ? 1 : -1)
  }
  return (
    <button
      type="button"
      className={joinClassNames(styles.handle, isVertical ? styles.vertical : styles.horizontal)}
      style={{ left: grip.x, top: grip.y }}
      aria-label={isVertical ? 'Resize left and right photos' : 'Resize top and bottom photos'}
      {...tooltipAttributes('Drag to resize')}
      disabled={disabled}
      onKeyDown={onKeyDown}
      onDoubleClick={stopPropagation}
      {...drag}
    />
  )
}

/**
 * The event handlers for dragging a divider. While the pointer moves, they move the divider at most once per animation
 * frame. Each move counts from the divider's position at the start of the drag.
 */
function useDividerDrag(grip: CollageGrip, canvasWidth: number, actions: CollageActions) {
  const drag = useRef<{ from: number; spanPx: number; move(share: number): void } | null>(null)
  const waiting = useRef<{ frame: number; at: number } | null>(null)
  const positionOf = ({ clientX, clientY }: PointerEvent) =>
    grip.orientation === 'vertical' ? clientX : clientY

  const moveDivider = () => {
    if (!waiting.current) return
    cancelAnimationFrame(waiting.current.frame)
    const { at } = waiting.current
    waiting.current = null
    if (drag.current) drag.current.move((at - drag.current.from) / drag.current.spanPx)
  }
  useEffect(
    () => () => {
      if (waiting.current) cancelAnimationFrame(waiting.current.frame)
    },
    [],
  )
  const end = () => {
    moveDivider()
    drag.current = null
  }
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.stopPropagation()
      if (event.button !== 0) return
      event.currentTarget.setPointerCapture(event.pointerId)
      const shown = event.currentTarget.parentElement!.getBoundingClientRect().width
      const zoom = shown / canvasWidth || 1
      drag.current = {
        from: positionOf(event),
        spanPx: Math.max(1, grip.spanPx) * zoom,
        move: actions.beginDividerDrag(grip),
      }
    },
    onPointerMove(event: PointerEvent) {
      if (!drag.current) return
      const at = positionOf(event)
      if (waiting.current) waiting.current.at = at
      else waiting.current = { at, frame: requestAnimationFrame(moveDivider) }
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
