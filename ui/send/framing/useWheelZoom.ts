import { useEffect, useRef, type RefObject } from 'react'

/** A position in an element, as fractions of its width and height. */
export interface Point {
  x: number
  y: number
}

type OnZoom = (factor: number, pointer: Point) => void

/**
 * Zooms with the mouse wheel. React's own wheel events can't prevent the page from scrolling, so this hook adds its own
 * event listener.
 */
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
      // Browsers report a pinch on a trackpad as wheel events with the control key. The steps of a pinch are much
      // smaller than those of a mouse wheel, so they are multiplied by a larger factor.
      zoom.current?.(Math.exp(-event.deltaY * (event.ctrlKey ? 0.012 : 0.0025)), pointer)
    }
    target.addEventListener('wheel', onWheel, { passive: false })
    return () => target.removeEventListener('wheel', onWheel)
  }, [element, active])
}
