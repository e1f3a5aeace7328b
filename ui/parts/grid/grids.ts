import type { Point } from './geometry'

/**
 * Attributes by which the zoom finds a grid of thumbnails, its columns and its items. A CSS grid needs no `column`
 * marks, because its columns can be read from its style.
 */
export const gridMarks = {
  grid: { 'data-zoom-grid': '' },
  column: { 'data-zoom-column': '' },
  /** Marks the element that moves and scales as a whole: a picture with its texts and buttons. */
  item: { 'data-zoom-item': '' },
}

export const gridSelector = '[data-zoom-grid]'
export const itemSelector = '[data-zoom-item]'

export function countColumns(grid: Element): number {
  const columns = grid.querySelectorAll('[data-zoom-column]').length
  if (columns) return columns
  const tracks = getComputedStyle(grid).gridTemplateColumns
  return !tracks || tracks === 'none' ? 0 : tracks.split(' ').length
}

let anchor: Point | null = null

/**
 * Sets the point whose picture must stay under the pointer when the number of columns changes. If no grid uses the
 * point within two frames, it is forgotten.
 */
export function setZoomAnchor(point: Point): void {
  anchor = point
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (anchor === point) anchor = null
    }),
  )
}

/**
 * Returns the point without forgetting it. A grid that renders only visible pictures needs the point earlier than
 * others, because it must choose these pictures before its layout.
 */
export const pendingZoomAnchor = (): Point | null => anchor

/** Returns the point and forgets it. */
export function takeZoomAnchor(): Point | null {
  const taken = anchor
  anchor = null
  return taken
}
