import type { WallPanel } from '../bridge/settings'
import { distance, middleOf, sideOn } from './wallAxes'
import { panelRect, roundToMillimetre, type WallRect } from './wallGeometry'

/**
 * Puts a TV where the user has dropped it. If its middle is on another TV, the two TVs exchange their places, because
 * they can't hang on top of each other.
 */
export function movePanel(
  panels: readonly WallPanel[],
  { tvKey, x, y }: Pick<WallPanel, 'tvKey' | 'x' | 'y'>,
): WallPanel[] {
  const moved = panels.map((panel) => (panel.tvKey === tvKey ? { ...panel, x, y } : panel))
  const index = moved.findIndex((panel) => panel.tvKey === tvKey)
  if (index < 0) return moved
  const dropped = panelRect(moved[index]!)
  const below = panels.findIndex((panel, at) => at !== index && isMiddleOn(panelRect(panel), dropped))
  if (below < 0) return moved

  const [one, other] = [panelRect(panels[index]!), panelRect(panels[below]!)]
  exchangePlaces(one, other)
  const places = new Map([
    [index, one],
    [below, other],
  ])
  return panels.map((panel, at) => {
    const place = places.get(at)
    return place ? { ...panel, x: roundToMillimetre(place.x), y: roundToMillimetre(place.y) } : panel
  })
}

const isMiddleOn = (screen: WallRect, dropped: WallRect): boolean =>
  (['x', 'y'] as const).every(
    (axis) => Math.abs(middleOf(dropped, axis) - middleOf(screen, axis)) < screen[sideOn[axis]] / 2,
  )

/** Together, the two screens then take up the same space as before, so their neighbours keep their distance. */
function exchangePlaces(one: WallRect, other: WallRect): void {
  for (const axis of ['x', 'y'] as const) {
    const side = sideOn[axis]
    // TVs of different heights stay aligned in their row, and TVs of different widths in their column.
    if (distance(axis, one, other) < 0 && one[side] !== other[side]) continue
    const [first, last] = one[axis] < other[axis] ? [one, other] : [other, one]
    const start = first[axis]
    first[axis] = last[axis] + last[side] - first[side]
    last[axis] = start
  }
}
