import type { Point } from './geometry'

let anchor: Point | null = null

/**
 * Call this right before you change the number of columns. The grid then scrolls so that the picture at this point is
 * there again afterwards. If the columns haven't changed within two animation frames, the point is deleted.
 */
export function anchorColumnChangeInThisFrame(point: Point): void {
  anchor = point
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (anchor === point) anchor = null
    }),
  )
}

/**
 * Returns the point from `anchorColumnChangeInThisFrame` without forgetting it. A grid that renders only visible
 * pictures needs the point before its layout, to choose these pictures.
 */
export const pendingZoomAnchor = (): Point | null => anchor

/** Returns the point from `anchorColumnChangeInThisFrame` and forgets it. */
export function takeZoomAnchor(): Point | null {
  const taken = anchor
  anchor = null
  return taken
}
