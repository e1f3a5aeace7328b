import { useCallback, useLayoutEffect, useRef, type RefObject } from 'react'
import { cancelAnimations, motion, prefersReducedMotion } from './animation'
import {
  distanceFromBox,
  findAncestor,
  intersects,
  isVerticalScrollContainer,
  visibleBoxOfScrollingAncestor,
  type Point,
} from './geometry'
import { takeZoomAnchor } from './zoomAnchor'

interface RelayoutOptions {
  gridSelector: string
  itemSelector: string
  /** An attribute of an element inside each item. Its value identifies the item. */
  keyAttribute: string
  /**
   * Returns a value that differs between layouts, such as the number of columns. Items are animated only if this value
   * has changed.
   */
  readColumns?(grid: HTMLElement): string | number
}

/** Stores the places of all items, from which they then slide to their new places. */
type CallRightBeforeChange = () => void

interface Item {
  element: HTMLElement
  box: DOMRect
  opacity: number
}

interface Snapshot {
  grid: HTMLElement
  columns: string | number
  items: Map<string, Item>
}

/**
 * The longest distance that an item slides, as a multiple of the item's own size. If its new place is further away, the
 * item fades in there.
 */
const longestWay = 1.25

const readTracks = (grid: HTMLElement) => getComputedStyle(grid).gridTemplateColumns

/**
 * Lets the items of a grid slide to their new places when its number of columns changes. The caller must call the
 * returned function right before the change. Otherwise, the items don't slide.
 */
export function useGridRelayoutAnimation(
  container: RefObject<HTMLElement | null>,
  columnsValue: unknown,
  { gridSelector, itemSelector, keyAttribute, readColumns = readTracks }: RelayoutOptions,
): CallRightBeforeChange {
  const kept = useRef<Snapshot | null>(null)
  const look = useRef<() => Snapshot | null>(() => null)
  useLayoutEffect(() => {
    look.current = () => {
      const grid = container.current?.querySelector<HTMLElement>(gridSelector)
      return grid ? takeSnapshot(grid, itemSelector, keyAttribute, readColumns) : null
    }
  })

  useLayoutEffect(() => {
    const before = kept.current
    kept.current = null
    if (!before) return
    const anchor = takeZoomAnchor()
    let after = look.current()
    if (!after || after.columns === before.columns) return
    if (anchor && keepInPlace(anchor, before, after)) after = look.current()
    if (after) slideOrFadeIn(before, after)
  }, [columnsValue])

  return useCallback(() => {
    kept.current = prefersReducedMotion() ? null : look.current()
  }, [])
}

function takeSnapshot(
  grid: HTMLElement,
  itemSelector: string,
  keyAttribute: string,
  readColumns: (grid: HTMLElement) => string | number,
): Snapshot {
  const elements = [...grid.querySelectorAll<HTMLElement>(itemSelector)]
  cancelAnimations([grid, ...elements])
  const items = new Map<string, Item>()
  for (const element of elements) {
    const key = element.querySelector(`[${keyAttribute}]`)?.getAttribute(keyAttribute)
    if (key == null) continue
    items.set(key, {
      element,
      box: element.getBoundingClientRect(),
      opacity: element.style.opacity ? Number(element.style.opacity) : 1,
    })
  }
  return { grid, columns: readColumns(grid), items }
}

/**
 * Scrolls so that the picture that was at `point` before the change is there again. Returns whether the scroll position
 * has changed.
 */
function keepInPlace(point: Point, before: Snapshot, after: Snapshot): boolean {
  let nearest: { old: DOMRect; now: DOMRect; distance: number } | null = null
  for (const [key, { box }] of before.items) {
    const now = after.items.get(key)?.box
    const distance = distanceFromBox(box, point)
    if (now && (!nearest || distance < nearest.distance)) nearest = { old: box, now, distance }
  }
  const scroller = findAncestor(
    after.grid.firstElementChild ?? after.grid,
    (ancestor) => ancestor.scrollHeight > ancestor.clientHeight && isVerticalScrollContainer(ancestor),
  )
  if (!scroller || !nearest?.old.height || !nearest.now.height) return false
  const { old, now } = nearest
  const part = Math.min(1, Math.max(0, (point.y - old.top) / old.height))
  const start = scroller.scrollTop
  scroller.scrollTop += now.top - (point.y - part * now.height)
  return scroller.scrollTop !== start
}

function slideOrFadeIn(before: Snapshot, after: Snapshot) {
  const [first] = after.items.values()
  if (!first) return
  const bounds = visibleBoxOfScrollingAncestor(first.element)
  for (const [key, { element, box }] of after.items) {
    if (!box.width || !box.height || !intersects(box, bounds)) continue
    const old = before.items.get(key)
    if (
      !old ||
      !intersects(old.box, bounds) ||
      distanceBetweenCentres(old.box, box) > longestWay * Math.max(box.width, box.height)
    ) {
      element.animate([{ opacity: 0 }, { opacity: 1 }], motion)
      continue
    }
    const x = old.box.left - box.left
    const y = old.box.top - box.top
    const scale = old.box.width / box.width
    if (Math.abs(x) < 0.5 && Math.abs(y) < 0.5 && Math.abs(scale - 1) < 0.005 && old.opacity === 1) continue
    element.animate(
      [
        {
          transformOrigin: '0 0',
          transform: `translate(${x}px, ${y}px) scale(${scale}, ${old.box.height / box.height})`,
          opacity: old.opacity,
        },
        { transformOrigin: '0 0', transform: 'none', opacity: 1 },
      ],
      motion,
    )
  }
}

const distanceBetweenCentres = (a: DOMRect, b: DOMRect) =>
  Math.hypot(a.left + a.width / 2 - b.left - b.width / 2, a.top + a.height / 2 - b.top - b.height / 2)
