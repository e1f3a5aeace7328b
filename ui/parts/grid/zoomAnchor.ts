import type { Point } from './geometry'

let anchor: Point | null = null

/**
 * Sets the point whose picture must stay under the pointer when the number of columns changes. Forgets the point if no
 * grid has used it within two animation frames.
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
 * Returns the point from `setZoomAnchor` without forgetting it. A grid that renders only visible pictures needs the
 * point before its layout, to choose these pictures.
 */
export const pendingZoomAnchor = (): Point | null => anchor

/** Returns the point from `setZoomAnchor` and forgets it. */
export function takeZoomAnchor(): Point | null {
  const taken = anchor
  anchor = null
  return taken
}
