import { useEffect, useRef, useState, type CSSProperties, type PointerEvent, type ReactNode } from 'react'
import { Minus, Plus, RotateCcw } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { doesScreenScroll } from '../../parts/doesScreenScroll'
import { IconButton } from '../../parts/IconButton'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import styles from './ZoomablePreview.module.css'
import { clamp } from '../../../shared/clamp'

interface ZoomablePreviewProps {
  children: ReactNode
  /** The zoom is reset when this value changes. */
  resetKey?: string | number | null
}

interface View {
  zoom: number
  x: number
  y: number
}

const wholeView: View = { zoom: 1, x: 0, y: 0 }
const mostZoom = 6
const zoomStep = 0.25

/**
 * Limits how far the content is moved, so that it still covers the whole frame. Doesn't change the zoom, which must be
 * at least 1.
 */
export function limitPosition({ zoom, x, y }: View, frameWidth: number, frameHeight: number): View {
  const reach = (size: number) => (size * zoom - size) / 2
  return {
    zoom,
    x: clamp(x, -reach(frameWidth), reach(frameWidth)),
    y: clamp(y, -reach(frameHeight), reach(frameHeight)),
  }
}

/** A frame in which the user can zoom and move a preview. */
export function ZoomablePreview({ children, resetKey }: ZoomablePreviewProps) {
  const frame = useRef<HTMLDivElement>(null)
  const last = useRef<{ x: number; y: number } | null>(null)
  const [view, setView] = useState(wholeView)
  const [shownKey, setShownKey] = useState(resetKey)
  if (shownKey !== resetKey) {
    setShownKey(resetKey)
    setView(wholeView)
  }

  const change = (next: (view: View) => View) =>
    setView((current) => {
      const { clientWidth = 0, clientHeight = 0 } = frame.current ?? {}
      return limitPosition(next(current), clientWidth, clientHeight)
    })
  const zoomBy = (step: number) =>
    change((current) => ({ ...current, zoom: clamp(current.zoom + step, 1, mostZoom) }))

  useEffect(() => {
    last.current = null
  }, [resetKey])

  const listeners = useRef({ zoomBy, change })
  useEffect(() => {
    listeners.current = { zoomBy, change }
  })
  useEffect(() => {
    const element = frame.current!
    const onWheel = (event: WheelEvent) => {
      // The preview fills most of a screen that scrolls, so the wheel must be able to scroll there.
      if (!event.ctrlKey && doesScreenScroll(element)) return
      event.preventDefault()
      if (event.deltaY) listeners.current.zoomBy(event.deltaY < 0 ? zoomStep : -zoomStep)
    }
    const observer = new ResizeObserver(() => listeners.current.change((current) => current))
    observer.observe(element)
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => {
      observer.disconnect()
      element.removeEventListener('wheel', onWheel)
    }
  }, [])

  const isZoomed = view.zoom > 1
  const release = () => (last.current = null)
  return (
    <div className={styles.shell}>
      <div
        ref={frame}
        className={joinClassNames(styles.frame, isZoomed && styles.zoomed)}
        onDoubleClick={() => zoomBy(zoomStep)}
        onPointerDown={(event: PointerEvent<HTMLDivElement>) => {
          if (!isZoomed || event.button !== 0) return
          event.currentTarget.setPointerCapture(event.pointerId)
          last.current = { x: event.clientX, y: event.clientY }
        }}
        onPointerMove={({ clientX, clientY }) => {
          if (!last.current) return
          const { x, y } = last.current
          last.current = { x: clientX, y: clientY }
          change((current) => ({ ...current, x: current.x + clientX - x, y: current.y + clientY - y }))
        }}
        onPointerUp={release}
        onPointerCancel={release}
      >
        <div
          className={styles.content}
          style={
            {
              transform: `translate(${view.x}px, ${view.y}px) scale(${view.zoom})`,
              '--preview-zoom': view.zoom,
            } as CSSProperties
          }
        >
          {children}
        </div>
      </div>
      <div className={styles.toolbar}>
        <span className={styles.hint}>{isZoomed ? 'Drag to pan' : 'Zoom to inspect'}</span>
        <IconButton
          small
          label="Reset preview zoom"
          {...tooltipAttributes('Reset to 100%')}
          icon={<RotateCcw />}
          disabled={!isZoomed}
          onClick={() => setView(wholeView)}
        />
        <IconButton
          small
          label="Zoom out"
          icon={<Minus />}
          disabled={!isZoomed}
          onClick={() => zoomBy(-zoomStep)}
        />
        <output>{Math.round(view.zoom * 100)}%</output>
        <IconButton
          small
          label="Zoom in"
          icon={<Plus />}
          disabled={view.zoom >= mostZoom}
          onClick={() => zoomBy(zoomStep)}
        />
      </div>
    </div>
  )
}
