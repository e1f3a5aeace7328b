import type { WallPanel } from '../bridge/settings'
import type { TvKey } from '../tvKeys'
import { ALIGNED_WITHIN_CM, crossOf, distance, middleOf, sideOn, type Axis } from './wallAxes'
import { MIN_GAP_CM, panelRect, roundToMillimetre, type WallRect } from './wallGeometry'

/**
 * Gives one TV of a wall another size or orientation. Its middle stays where it is. All TVs on one side of it move
 * together, so that the smallest distance to them stays the same. This keeps TVs aligned, and they return to their
 * places when the TV gets its former size again. With `moveNeighboursOnlyIfOverlapping`, the other TVs only move if
 * they would overlap.
 */
export function resizePanel(
  panels: readonly WallPanel[],
  tvKey: TvKey,
  change: Partial<Pick<WallPanel, 'sizeInches' | 'orientation'>>,
  { moveNeighboursOnlyIfOverlapping = false } = {},
): WallPanel[] {
  const resized = panels.map((panel) => (panel.tvKey === tvKey ? { ...panel, ...change } : panel))
  const index = panels.findIndex((panel) => panel.tvKey === tvKey)
  const screens = panels.map(panelRect)
  const screen = screens[index]
  if (!screen) return resized
  const size = panelRect(resized[index]!)
  for (const axis of ['x', 'y'] as const) {
    const middle = middleOf(screen, axis)
    const sides = [-1, 1].map((direction) => {
      const side = screens.filter((one) => (middleOf(one, axis) - middle) * direction > ALIGNED_WITHIN_CM)
      return { direction, side, space: smallestDistance(axis, side, screens) }
    })
    screen[sideOn[axis]] = size[sideOn[axis]]
    screen[axis] = middle - size[sideOn[axis]] / 2
    for (const { direction, side, space } of sides) {
      if (space === Infinity && !moveNeighboursOnlyIfOverlapping) continue
      const now = smallestDistance(axis, side, screens)
      const missing = moveNeighboursOnlyIfOverlapping
        ? Math.max(0, MIN_GAP_CM - now)
        : Math.max(space, MIN_GAP_CM) - now
      for (const one of side) one[axis] += missing * direction
    }
  }
  return resized.map((panel, index) => ({
    ...panel,
    x: roundToMillimetre(screens[index]!.x),
    y: roundToMillimetre(screens[index]!.y),
  }))
}

/**
 * The smallest distance between the screens in `side` and their neighbours among the others. Infinite if they have
 * none.
 */
function smallestDistance(axis: Axis, side: readonly WallRect[], screens: readonly WallRect[]): number {
  const others = screens.filter((screen) => !side.includes(screen))
  return Math.min(
    ...side.flatMap((one) =>
      others
        .filter((other) => distance(crossOf[axis], one, other) < 0)
        .map((other) => distance(axis, one, other)),
    ),
  )
}
