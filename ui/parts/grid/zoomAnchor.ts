import type { Point } from './geometry'

let anchor: Point | null = null

/**
 * Stores the position of the pointer. When the number of columns changes, the grid scrolls so that the same picture is
 * at this position again. If no grid has used the position within two animation frames, it is deleted.
 */
export function anchorNextColumnChange(point: Point): void {
  anchor = point
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (anchor === point) anchor = null
    }),
  )
}

/**
 * Returns the point from `anchorNextColumnChange` without forgetting it. A grid that renders only visible pictures
 * needs the point before its layout, to choose these pictures.
 */
export const pendingZoomAnchor = (): Point | null => anchor

/** Returns the point from `anchorNextColumnChange` and forgets it. */
export function takeZoomAnchor(): Point | null {
  const taken = anchor
  anchor = null
  return taken
}
