import { useEffect, useRef, type RefObject } from 'react'

/** A position in an element, as fractions of its width and height. */
export interface Point {
  x: number
  y: number
}

type OnZoom = (factor: number, pointer: Point) => void

/**
 * Zooms with the mouse wheel, a pinch on the trackpad, or two fingers on a touch screen. React's own wheel events can't
 * prevent the page from scrolling, so this hook adds its own event listeners.
 */
export function useWheelAndPinchZoom(
  element: RefObject<HTMLElement | null>,
  active: boolean,
  onZoom: OnZoom | undefined,
) {
  const zoom = useRef(onZoom)
  useEffect(() => {
    zoom.current = onZoom
  })
  useEffect(() => {
    const target = element.current
    if (!active || !target) return
    const zoomAt = (factor: number, clientX: number, clientY: number) => {
      const { left, top, width, height } = target.getBoundingClientRect()
      zoom.current?.(factor, { x: (clientX - left) / width, y: (clientY - top) / height })
    }
    const onWheel = (event: WheelEvent) => {
      event.preventDefault()
      // Browsers report a pinch on a trackpad as wheel events with the control key. The steps of a pinch are much
      // smaller than those of a mouse wheel, so they are multiplied by a larger factor.
      const factor = Math.exp(-event.deltaY * (event.ctrlKey ? 0.012 : 0.0025))
      zoomAt(factor, event.clientX, event.clientY)
    }
    const listening = new AbortController()
    target.addEventListener('wheel', onWheel, { passive: false, signal: listening.signal })
    listenToTouchPinch(target, zoomAt, listening.signal)
    return () => listening.abort()
  }, [element, active])
}

/** Calls `onPinch` while two fingers on the target move apart or together, with the point between them. */
function listenToTouchPinch(
  target: HTMLElement,
  onPinch: (factor: number, clientX: number, clientY: number) => void,
  signal: AbortSignal,
): void {
  const fingers = new Map<number, PointerEvent>()
  let isPinching = false
  const onDown = (event: PointerEvent) => {
    if (event.pointerType === 'touch') fingers.set(event.pointerId, event)
    isPinching ||= fingers.size > 1
  }
  const distance = () => {
    const [a, b] = [...fingers.values()]
    return a && b ? Math.max(1, Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)) : 1
  }
  const onMove = (event: PointerEvent) => {
    const other = [...fingers.values()].find(({ pointerId }) => pointerId !== event.pointerId)
    if (!isPinching || !fingers.has(event.pointerId)) return
    // Prevents the element from also following the fingers as if each of them dragged the picture. This lasts until all
    // fingers are lifted, so that the picture doesn't jump to the last finger.
    event.stopPropagation()
    const before = distance()
    fingers.set(event.pointerId, event)
    if (!other) return
    onPinch(distance() / before, (event.clientX + other.clientX) / 2, (event.clientY + other.clientY) / 2)
  }
  const onEnd = ({ pointerId }: PointerEvent) => {
    fingers.delete(pointerId)
    isPinching &&= fingers.size > 0
  }
  target.addEventListener('pointerdown', onDown, { signal })
  target.addEventListener('pointermove', onMove, { signal })
  target.addEventListener('pointerup', onEnd, { signal })
  target.addEventListener('pointercancel', onEnd, { signal })
}
