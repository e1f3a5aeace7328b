import type { WallPanel } from '../bridge/settings'
import { clampGapCm, panelRect, roundToMillimetre } from './wallGeometry'

export const SNAP_WITHIN_CM = 6

/**
 * Moves a dragged TV to a place where it is aligned with another TV, or one gap away from another TV. On each axis, the
 * TV is moved by at most `SNAP_WITHIN_CM`.
 */
export function snapPanel(panel: WallPanel, others: readonly WallPanel[], gap: number): WallPanel {
  const gapCm = clampGapCm(gap)
  const own = panelRect(panel)
  const rects = others.map(panelRect)
  const snapped = (axis: 'x' | 'y', side: 'width' | 'height') => {
    let place = own[axis]
    let nearest = Infinity
    for (const rect of rects) {
      const end = rect[axis] + rect[side]
      const candidates = [
        end + gapCm,
        rect[axis] - gapCm - own[side],
        rect[axis],
        end - own[side],
        rect[axis] + (rect[side] - own[side]) / 2,
      ]
      for (const candidate of candidates) {
        const distance = Math.abs(candidate - own[axis])
        if (distance > SNAP_WITHIN_CM || distance >= nearest) continue
        nearest = distance
        place = candidate
      }
    }
    return roundToMillimetre(place)
  }
  return { ...panel, x: snapped('x', 'width'), y: snapped('y', 'height') }
}
