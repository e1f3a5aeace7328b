import { useEffect, useMemo, useRef, type KeyboardEvent, type PointerEvent } from 'react'
import type { WallPanel } from '../../../shared/bridge/settings'
import { panelRect } from '../../../shared/walls/wallGeometry'
import {
  framingAfterDrag,
  artBeingFramed,
  framingAfterArrowKey,
  framingAtZoom,
  type FramedArt,
} from './framedArt'
import type { ChangeArt } from './tray/wallTray'
import type { WallArt } from './wallArt'

const dragBeginsPx = 3
const arrows: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

interface Drag {
  start: FramedArt
  fromX: number
  fromY: number
  /** Pixels per centimetre of the wall. */
  scale: number
}

/** Lets the user move and zoom art directly on the wall, with pointer, keyboard or touchpad. */
export function useArtFraming(art: WallArt, panels: readonly WallPanel[], change: ChangeArt) {
  const framed = useMemo(() => artBeingFramed(art, panels), [art, panels])
  const latest = useRef(framed)
  useEffect(() => {
    latest.current = framed
  })

  // These functions never change, so that a drag renders only the TVs whose art moves.
  const gestures = useMemo(() => {
    let drag: Drag | null = null
    let hasDragged = false
    const artOn = (panel: WallPanel) =>
      latest.current?.panels.some(({ tvKey }) => tvKey === panel.tvKey) ? latest.current : null
    return {
      press(panel: WallPanel, event: PointerEvent<HTMLElement>) {
        const start = event.button === 0 && artOn(panel)
        if (!start) return
        hasDragged = false
        event.currentTarget.setPointerCapture(event.pointerId)
        const { width } = event.currentTarget.parentElement!.getBoundingClientRect()
        const { clientX: fromX, clientY: fromY } = event
        drag = { start, fromX, fromY, scale: width / panelRect(panel).width }
      },
      move({ clientX, clientY }: PointerEvent) {
        if (!drag) return
        const { start, fromX, fromY, scale } = drag
        const [dx, dy] = [clientX - fromX, clientY - fromY]
        hasDragged ||= Math.hypot(dx, dy) > dragBeginsPx
        change((art) => start.withFraming(art, framingAfterDrag(start, dx / scale, dy / scale)))
      },
      release() {
        drag = null
      },
      /** Returns true if a click is only the end of a drag. Call this once for each click. */
      endsDrag() {
        const wasDragged = hasDragged
        hasDragged = false
        return wasDragged
      },
      nudge(panel: WallPanel, event: KeyboardEvent) {
        const framed = artOn(panel)
        const step = arrows[event.key]
        if (!framed || !step) return
        event.preventDefault()
        change((art) => framed.withFraming(art, framingAfterArrowKey(framed, step)))
      },
      /** Zooms the art on a TV. Returns false if the art on that TV isn't being framed. */
      pinch(tvKey: string | undefined, factor: number): boolean {
        const framed = latest.current
        if (!framed?.panels.some((panel) => panel.tvKey === tvKey)) return false
        change((art) => framed.withFraming(art, framingAtZoom(framed, framed.framing.zoom * factor)))
        return true
      },
    }
  }, [change])

  return { framed, gestures }
}

export type ArtGestures = ReturnType<typeof useArtFraming>['gestures']
