import type { WallPanel } from '../bridge/settings'
import { distance, middleOf, sideOn } from './wallAxes'
import { panelRect, roundToMillimetre, type WallRect } from './wallGeometry'

/**
 * Puts a TV where the user has dropped it. If it covers most of another TV, the two exchange their places, because they
 * can't hang on top of each other.
 */
export function movePanel(
  panels: readonly WallPanel[],
  { tvKey, x, y }: Pick<WallPanel, 'tvKey' | 'x' | 'y'>,
): WallPanel[] {
  const screens = panels.map(panelRect)
  const moved = screens[panels.findIndex((panel) => panel.tvKey === tvKey)]
  if (!moved) return [...panels]
  const covered = screens.find((screen) => screen !== moved && isOnMiddleOf(screen, { ...moved, x, y }))
  if (covered) exchangePlaces(moved, covered, screens)
  else Object.assign(moved, { x, y })
  return panels.map((panel, index) => ({
    ...panel,
    x: roundToMillimetre(screens[index]!.x),
    y: roundToMillimetre(screens[index]!.y),
  }))
}

/** A TV that is dropped near the edge of `screen` doesn't count, so that it can also be placed between two others. */
const isOnMiddleOf = (screen: WallRect, dropped: WallRect): boolean =>
  (['x', 'y'] as const).every(
    (axis) => Math.abs(middleOf(dropped, axis) - middleOf(screen, axis)) < 0.375 * screen[sideOn[axis]],
  )

function exchangePlaces(one: WallRect, other: WallRect, screens: readonly WallRect[]): void {
  for (const axis of ['x', 'y'] as const) {
    const side = sideOn[axis]
    // TVs of different heights stay aligned in their row, and TVs of different widths in their column.
    if (distance(axis, one, other) < 0 && one[side] !== other[side]) continue
    const [first, last] = one[axis] < other[axis] ? [one, other] : [other, one]
    const [start, end] = [first[axis], last[axis]]
    // The TVs between the two keep their distance to both.
    for (const screen of screens)
      if (screen[axis] > start && screen[axis] < end) screen[axis] += last[side] - first[side]
    first[axis] = end + last[side] - first[side]
    last[axis] = start
  }
}
