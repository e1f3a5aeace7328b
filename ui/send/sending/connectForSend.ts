import { untilStoreSays } from '../../store/untilStoreSays'
import { reachTv } from '../../tv/reachTv'
import { savedRecordOf } from '../../tv/savedRecordOf'
import { normalizeOrientation } from '../../tv/tvOrientation'
import { type WindowTv } from '../../window/savedTvs'
import { tvKeyOf } from '../../../shared/tvKeys'

const longestWaitMs = 3000

/**
 * TVs that haven't reported their orientation within three seconds. Later sends to these TVs don't wait for it again.
 */
const silentTvs = new Set<string | null>()

/**
 * Connects a TV, and returns its saved record. Every send to a TV begins with this function, before any picture is made.
 * So rules for all sends belong here. Only the host connects the TVs of a wall.
 *
 * Waits up to three seconds for the TV's orientation, which a new TV reports shortly after it has connected. The size of
 * the pictures depends on it.
 */
export async function connectForSend(
  tv: WindowTv,
  options?: Parameters<typeof reachTv>[1],
): Promise<WindowTv> {
  await reachTv(tv, options)
  const key = tvKeyOf(tv)
  if (!silentTvs.has(key)) await untilStoreSays(() => isOrientationKnown(savedRecordOf(tv)), longestWaitMs)
  const saved = savedRecordOf(tv)
  if (!isOrientationKnown(saved)) silentTvs.add(key)
  return saved
}

const isOrientationKnown = ({ orientation }: WindowTv) => normalizeOrientation(orientation) !== null
