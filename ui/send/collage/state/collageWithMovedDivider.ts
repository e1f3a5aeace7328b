import type { Orientation } from '../../../../shared/bridge/pictures'
import {
  getCollageDividers,
  moveCollageDivider,
  type CollageDivider,
  type CollageSettings,
} from '../../../../shared/collageLayouts'
import { changeSettings, type Collage } from './collage'

/** Identifies one of the dividers between photos. */
export type DividerName = Pick<CollageDivider, 'nodeId' | 'index' | 'flow'>

const keyStep = 0.02

export const dividerKey = ({ flow, nodeId, index }: DividerName) => `${flow}:${nodeId}:${index}`

/**
 * Moves a divider by a distance, given as a fraction of the width or height of the whole divided area, such as a row of
 * three photos. The distance counts from the divider's position in `settingsAtStart`. During a drag, these are
 * the settings from before the drag.
 */
export function collageWithMovedDivider(
  collage: Collage,
  { nodeId, index, flow }: DividerName,
  distanceAsFraction: number,
  settingsAtStart: CollageSettings = collage.settings,
): Collage {
  const { splits, flow: tree } = moveCollageDivider(settingsAtStart, nodeId, index, distanceAsFraction, flow)
  return changeSettings(collage, { splits, flow: tree })
}

/**
 * Moves a divider by one step of an arrow key. Dividers of a grid snap to dividers in other rows or columns. If
 * the snapping would move the divider back to where it was, the divider moves by two steps, so that the arrow key has
 * an effect.
 */
export function collageWithNudgedDivider(
  collage: Collage,
  divider: DividerName,
  direction: 1 | -1,
  orientation: Orientation,
): Collage {
  const positionIn = ({ settings }: Collage) =>
    getCollageDividers(orientation, settings).find((one) => dividerKey(one) === dividerKey(divider))?.position
  const before = positionIn(collage)
  const next = collageWithMovedDivider(collage, divider, direction * keyStep)
  const after = positionIn(next)
  const hasMoved = before !== undefined && after !== undefined && Math.abs(after - before) > 0.001
  return hasMoved ? next : collageWithMovedDivider(collage, divider, 2 * direction * keyStep)
}
