import { useEffect, useRef, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { cancelAnimations, motion, prefersReducedMotion } from './animation'
import {
  intersects,
  scaleAround,
  visibleBoxOfScrollingAncestor,
  visibleFraction,
  type Box,
  type Point,
} from './geometry'
import { countColumns, gridSelector, itemSelector } from './gridMarks'
import { anchorColumnChangeInThisFrame } from './zoomAnchor'
import { columnsAfterPinch, pinchAfterWheelEvent } from './pinch'

interface PinchZoomOptions {
  /** The number of columns that the user has chosen. If missing, the grid chooses the number itself. */
  columns?: number | null
  minColumns: number
  maxColumns: number
  onSetColumns?(columns: number): void
}

interface Gesture {
  grid: HTMLElement
  startColumns: number
  wheelSum: number
  scale: number
  origin: Point
  point: Point
  bounds: Box
  items: { element: HTMLElement; box: Box; shown: number }[]
}

const quietTime = 140
const covers = '[role="dialog"], [aria-modal="true"], [class*="modal" i], [class*="overlay" i]'

/** The last event that has zoomed a grid, so that several `GridZoom`s on a screen don't zoom twice. */
let lastUsedEvent: WheelEvent | null = null

/**
 * Zooms the grid of a screen when the user pinches anywhere on that screen. During the pinch, CSS only scales the grid.
 * At the end, `onSetColumns` gets the number of columns that fits the scale.
 */
export function useGridPinchZoom(
  anyElementOfScreen: RefObject<HTMLElement | null>,
  options: PinchZoomOptions,
): void {
  const current = useRef(options)
  useEffect(() => {
    current.current = options
  })

  useEffect(() => {
    let gesture: Gesture | null = null
    let timer: number | undefined

    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey || event.defaultPrevented || event === lastUsedEvent) return
      const area = anyElementOfScreen.current?.closest<HTMLElement>('.main-content')
      if (!area || !anyElementOfScreen.current?.getClientRects().length) return
      if (!(event.target instanceof Element) || !area.contains(event.target) || event.target.closest(covers))
        return
      lastUsedEvent = event
      event.preventDefault()

      gesture ??= beginPinch(area, event, current.current.columns)
      if (!gesture) return
      const limits = { ...current.current, startColumns: gesture.startColumns }
      Object.assign(gesture, pinchAfterWheelEvent(gesture.wheelSum, event.deltaY, limits))
      gesture.point = { x: event.clientX, y: event.clientY }
      drawScaledGrid(gesture)
      window.clearTimeout(timer)
      timer = window.setTimeout(endPinch, quietTime)
    }

    const endPinch = () => {
      if (!gesture) return
      const ended = gesture
      gesture = null
      const { onSetColumns, minColumns, maxColumns } = current.current
      const { startColumns, scale } = ended
      const columns = columnsAfterPinch(scale, { startColumns, minColumns, maxColumns })
      if (columns === startColumns || !onSetColumns || !ended.grid.isConnected) {
        bounceBack(ended, () => gesture !== null)
        return
      }
      anchorColumnChangeInThisFrame(ended.point)
      // Renders the new number of columns immediately. Otherwise, the old columns would be visible in their original
      // size for a moment.
      flushSync(() => {
        onSetColumns(columns)
        clearStyles(ended)
      })
    }

    document.addEventListener('wheel', onWheel, { passive: false })
    return () => {
      document.removeEventListener('wheel', onWheel)
      window.clearTimeout(timer)
      if (gesture) clearStyles(gesture)
    }
  }, [anyElementOfScreen])
}

function beginPinch(
  area: HTMLElement,
  event: WheelEvent,
  columns: PinchZoomOptions['columns'],
): Gesture | null {
  const grid = [...area.querySelectorAll<HTMLElement>(gridSelector)].find(
    (one) => one.getClientRects().length,
  )
  if (!grid) return null
  cancelAnimations([grid])
  const startColumns = columns || countColumns(grid)
  if (!startColumns) return null

  const elements = [...grid.querySelectorAll<HTMLElement>(itemSelector)]
  cancelAnimations(elements)
  const point = { x: event.clientX, y: event.clientY }
  const place = grid.getBoundingClientRect()
  const bounds = visibleBoxOfScrollingAncestor(grid)
  const items = elements
    .map((element) => ({ element, box: element.getBoundingClientRect() }))
    .filter(({ box }) => box.width > 0 && intersects(box, bounds))
    .map((item) => ({ ...item, shown: visibleFraction(item.box, bounds) }))
  // Makes the browser paint each picture only once. Painting is slow because of the shadows, and would otherwise be
  // repeated at each change of the opacity.
  for (const { element } of items) element.style.willChange = 'opacity'
  grid.style.transformOrigin = `${point.x - place.left}px ${point.y - place.top}px`
  grid.style.willChange = 'transform'
  return { grid, startColumns, wheelSum: 0, scale: 1, origin: point, point, bounds, items }
}

function drawScaledGrid({ grid, scale, origin, bounds, items }: Gesture) {
  grid.style.transform = `scale(${scale})`
  for (const { element, box, shown } of items) {
    const visible = Math.min(1, visibleFraction(scaleAround(origin, scale, box), bounds) / shown)
    const opacity = visible * visible * (3 - 2 * visible)
    element.style.opacity = opacity >= 0.999 ? '' : opacity.toFixed(3)
  }
}

function clearStyles({ grid, items }: Gesture) {
  for (const { element } of items) Object.assign(element.style, { opacity: '', willChange: '' })
  Object.assign(grid.style, { transform: '', transformOrigin: '', willChange: '' })
}

function bounceBack(gesture: Gesture, hasNewGesture: () => boolean) {
  const { grid, scale, items } = gesture
  if (prefersReducedMotion()) {
    clearStyles(gesture)
    return
  }
  for (const { element } of items) {
    const { opacity } = element.style
    Object.assign(element.style, { opacity: '', willChange: '' })
    if (opacity) element.animate([{ opacity }, { opacity: 1 }], motion)
  }
  grid.style.transform = ''
  grid.style.willChange = ''
  grid.animate([{ transform: `scale(${scale})` }, { transform: 'none' }], motion).onfinish = () => {
    if (!hasNewGesture()) grid.style.transformOrigin = ''
  }
}
