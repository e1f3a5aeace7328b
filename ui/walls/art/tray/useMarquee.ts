import { useRef, useState, type PointerEvent, type RefObject } from 'react'
import { dragThresholdPx } from '../../../parts/dragThresholdPx'
import type { ChangeArt } from './wallTray'
import { withSelection } from './trayChanges'

interface Marquee {
  /** The starting point in the coordinates of the tray's content, which scrolling doesn't change. */
  x: number
  y: number
  /**
   * The ids of the pictures that stay selected. Empty unless the user holds Shift, Ctrl or Cmd to add to the selection.
   */
  keep: readonly string[]
  hasMoved: boolean
}

interface Frame {
  left: number
  top: number
  width: number
  height: number
}

/**
 * Lets the user select pictures by drawing a rectangle over the tray. Each picture's element needs the picture's id as
 * `data-staged`.
 */
export function useMarquee(
  tray: RefObject<HTMLElement | null>,
  picked: readonly string[],
  change: ChangeArt,
) {
  const marquee = useRef<Marquee | null>(null)
  const [frame, setFrame] = useState<Frame | null>(null)

  const placeOf = ({ clientX, clientY }: PointerEvent) => {
    const { left, top } = tray.current!.getBoundingClientRect()
    return { x: clientX - left + tray.current!.scrollLeft, y: clientY - top + tray.current!.scrollTop }
  }
  const release = () => {
    const { hasMoved, keep } = marquee.current ?? {}
    marquee.current = null
    setFrame(null)
    if (hasMoved === false && keep?.length === 0) change((art) => withSelection(art, []))
  }

  return {
    frame,
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const isOnPiece = (event.target as Element).closest('button, input, a, [data-staged]')
      if (event.button !== 0 || isOnPiece) return
      event.currentTarget.setPointerCapture(event.pointerId)
      const keeps = event.shiftKey || event.metaKey || event.ctrlKey
      marquee.current = { ...placeOf(event), keep: keeps ? picked : [], hasMoved: false }
    },
    onPointerMove(event: PointerEvent) {
      const from = marquee.current
      if (!from) return
      const { x, y } = placeOf(event)
      from.hasMoved ||= Math.hypot(x - from.x, y - from.y) >= dragThresholdPx
      if (!from.hasMoved) return
      const frame = {
        left: Math.min(x, from.x),
        top: Math.min(y, from.y),
        width: Math.abs(x - from.x),
        height: Math.abs(y - from.y),
      }
      setFrame(frame)
      const touched = [...tray.current!.querySelectorAll<HTMLElement>('[data-staged]')].filter(
        ({ offsetLeft, offsetTop, offsetWidth, offsetHeight }) =>
          offsetLeft < frame.left + frame.width &&
          offsetLeft + offsetWidth > frame.left &&
          offsetTop < frame.top + frame.height &&
          offsetTop + offsetHeight > frame.top,
      )
      change((art) => withSelection(art, [...from.keep, ...touched.map(({ dataset }) => dataset.staged!)]))
    },
    onPointerUp: release,
    onPointerCancel: release,
  }
}
