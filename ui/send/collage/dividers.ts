import type { Orientation } from '../../../shared/bridge/pictures'
import {
  getCollageDividers,
  moveCollageDivider,
  type CollageDivider,
  type CollageSettings,
} from '../../../shared/collageLayouts'
import { changeSettings, type Collage } from './collage'

/** Which of the lines between photos. */
export type DividerName = Pick<CollageDivider, 'nodeId' | 'index' | 'flow'>

const keyStep = 0.02

export const dividerKey = ({ flow, nodeId, index }: DividerName) => `${flow}:${nodeId}:${index}`

/** A drag moves the divider from where it began, however often it is asked. */
export function moveDivider(
  collage: Collage,
  { nodeId, index, flow }: DividerName,
  share: number,
  begun: CollageSettings = collage.settings,
): Collage {
  const { splits, flow: tree } = moveCollageDivider(begun, nodeId, index, share, flow)
  return changeSettings(collage, { splits, flow: tree })
}

/**
 * A press of an arrow key. A grid's line snaps to its neighbours from further away than one step leads, and could
 * never leave them.
 */
export function nudgeDivider(
  collage: Collage,
  divider: DividerName,
  direction: 1 | -1,
  orientation: Orientation,
): Collage {
  const positionIn = ({ settings }: Collage) =>
    getCollageDividers(orientation, settings).find((one) => dividerKey(one) === dividerKey(divider))?.position
  const before = positionIn(collage)
  const next = moveDivider(collage, divider, direction * keyStep)
  const after = positionIn(next)
  const hasMoved = before !== undefined && after !== undefined && Math.abs(after - before) > 0.001
  return hasMoved ? next : moveDivider(collage, divider, 2 * direction * keyStep)
}
