import type { Point } from './geometry'

/**
 * How the zoom finds a grid of thumbnails and what is in it. A grid of columns that are elements marks these too;
 * for a CSS grid its tracks count.
 */
export const gridMarks = {
  grid: { 'data-zoom-grid': '' },
  column: { 'data-zoom-column': '' },
  /** On what moves and scales as one: a picture with all that belongs to it. */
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

/** The point that stays where it is while the number of columns changes; forgotten if nothing changes soon. */
export function setZoomAnchor(point: Point): void {
  anchor = point
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (anchor === point) anchor = null
    }),
  )
}

/** For a grid that must know what to draw before it is laid out anew. */
export const pendingZoomAnchor = (): Point | null => anchor

export function takeZoomAnchor(): Point | null {
  const taken = anchor
  anchor = null
  return taken
}
