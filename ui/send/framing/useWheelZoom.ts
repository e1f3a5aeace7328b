import { useEffect, useRef, type RefObject } from 'react'

/** A place in an element, as fractions of its sides. */
export interface Point {
  x: number
  y: number
}

type OnZoom = (factor: number, pointer: Point) => void

/** React listens to the wheel passively, and the page would scroll as well. */
export function useWheelZoom(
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
    const onWheel = (event: WheelEvent) => {
      event.preventDefault()
      const { left, top, width, height } = target.getBoundingClientRect()
      const pointer = { x: (event.clientX - left) / width, y: (event.clientY - top) / height }
      // A pinch on a trackpad arrives as a wheel with the control key, in far smaller steps.
      zoom.current?.(Math.exp(-event.deltaY * (event.ctrlKey ? 0.012 : 0.0025)), pointer)
    }
    target.addEventListener('wheel', onWheel, { passive: false })
    return () => target.removeEventListener('wheel', onWheel)
  }, [element, active])
}
