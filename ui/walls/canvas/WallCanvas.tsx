import { useEffect, useRef, useState, type CSSProperties, type PointerEvent, type ReactNode } from 'react'
import { Minus, Plus, RotateCcw } from 'lucide-react'
import type { BezelColor, WallPanel } from '../../../shared/bridge/settings'
import { BEZEL_COLORS, BEZEL_WIDTH_CM, DEFAULT_BEZEL } from '../../../shared/walls/wallGeometry'
import { doesScreenScroll } from '../../parts/doesScreenScroll'
import { IconButton } from '../../parts/IconButton'
import { useElementSize } from '../../parts/hooks/useElementSize'
import {
  pinchFactor,
  defaultViewpoint,
  viewOf,
  VIEW_ZOOM_MAX,
  VIEW_ZOOM_MIN,
  VIEW_ZOOM_STEP,
  zoomedViewpoint,
  type WallView,
} from './wallView'
import styles from './WallCanvas.module.css'

interface WallCanvasProps {
  /** The TVs that must fit into the view. */
  panels: readonly WallPanel[]
  bezel: BezelColor
  /** How many pixels the TVs leave free for controls at the bottom of the canvas. Ignored if the canvas is low. */
  freeHeight?: number
  /** While this is true, the TVs move without an animation, so that they follow the slider for the gap. */
  isChangingGap?: boolean
  /** Called when the user clicks the wall beside the TVs. */
  onPressWall?(): void
  /**
   * Called when the user pinches over an element. If the function zooms the art there, it returns true, and the view of
   * the wall isn't zoomed.
   */
  onPinch?(over: Element, factor: number): boolean
  children(view: WallView): ReactNode
}

const settledAfterMs = 120
/** In a lower canvas, the TVs use the full height, because they would otherwise be tiny. */
const LOW_CANVAS_PX = 240

/**
 * Draws a wall to scale. Everything on the wall is positioned with three CSS properties of the canvas, so moving the
 * view renders no TV again.
 */
export function WallCanvas({
  panels,
  bezel,
  freeHeight = 0,
  isChangingGap,
  onPressWall,
  onPinch,
  children,
}: WallCanvasProps) {
  const canvas = useRef<HTMLDivElement>(null)
  const size = useElementSize(canvas)
  const [point, setPoint] = useState(defaultViewpoint)
  const drag = useRef<{ fromX: number; fromY: number } | null>(null)
  const pauseAnimation = useAnimationPause(canvas)
  const free = size && size.height >= LOW_CANVAS_PX ? freeHeight : 0
  const view = size && viewOf(panels, { ...size, height: size.height - free }, point)

  const pinch = useRef(onPinch)
  useEffect(() => {
    pinch.current = onPinch
  })
  useEffect(() => {
    const element = canvas.current!
    const turn = (event: WheelEvent) => {
      // The wall fills most of a screen that scrolls, so the wheel must be able to scroll there.
      if (!event.ctrlKey && doesScreenScroll(element)) return
      // Prevents the browser from zooming the page or going back in the history.
      event.preventDefault()
      if (event.buttons) return
      pauseAnimation()
      const { deltaX, deltaY, ctrlKey, target } = event
      if (!ctrlKey) setPoint(({ zoom, x, y }) => ({ zoom, x: x - deltaX, y: y - deltaY }))
      else if (!pinch.current?.(target as Element, pinchFactor(deltaY)))
        setPoint((point) => zoomedViewpoint(point, pinchFactor(deltaY)))
    }
    element.addEventListener('wheel', turn, { passive: false })
    return () => element.removeEventListener('wheel', turn)
  }, [pauseAnimation])

  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (event.target !== event.currentTarget || event.button !== 0) return
    onPressWall?.()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { fromX: event.clientX - point.x, fromY: event.clientY - point.y }
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    const from = drag.current
    if (!from) return
    pauseAnimation()
    setPoint(({ zoom }) => ({ zoom, x: clientX - from.fromX, y: clientY - from.fromY }))
  }
  const release = () => (drag.current = null)

  return (
    <div className={styles.room}>
      <div
        ref={canvas}
        className={styles.canvas}
        data-direct={isChangingGap || undefined}
        style={
          {
            '--wall-scale': view?.scale,
            '--wall-left': view?.left,
            '--wall-top': view?.top,
            '--bezel': `max(2px, ${BEZEL_WIDTH_CM}px * var(--wall-scale))`,
            '--bezel-color': BEZEL_COLORS[bezel] ?? BEZEL_COLORS[DEFAULT_BEZEL],
          } as CSSProperties
        }
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={release}
      >
        {view && children(view)}
      </div>
      {panels.length > 0 && (
        <div className={styles.zoom} role="group" aria-label="View">
          <IconButton
            small
            label="Zoom out"
            icon={<Minus />}
            disabled={point.zoom <= VIEW_ZOOM_MIN}
            onClick={() => setPoint((point) => zoomedViewpoint(point, 1 / VIEW_ZOOM_STEP))}
          />
          <output>{Math.round(point.zoom * 100)}%</output>
          <IconButton
            small
            label="Zoom in"
            icon={<Plus />}
            disabled={point.zoom >= VIEW_ZOOM_MAX}
            onClick={() => setPoint((point) => zoomedViewpoint(point, VIEW_ZOOM_STEP))}
          />
          <IconButton
            small
            label="Reset position"
            icon={<RotateCcw />}
            disabled={point.zoom === 1 && point.x === 0 && point.y === 0}
            onClick={() => setPoint(defaultViewpoint)}
          />
        </div>
      )}
    </div>
  )
}

/**
 * Returns a function to call at each step while the user moves or zooms the view by hand. Each call turns off the
 * wall's animation for a moment, so that the view doesn't lag behind the hand.
 */
function useAnimationPause(element: { readonly current: HTMLElement | null }) {
  const timer = useRef<number | undefined>(undefined)
  const [pauseAnimation] = useState(() => () => {
    element.current?.setAttribute('data-following', '')
    window.clearTimeout(timer.current)
    timer.current = window.setTimeout(
      () => element.current?.removeAttribute('data-following'),
      settledAfterMs,
    )
  })
  return pauseAnimation
}
