import { reachTv } from '../../tv/reachTv'
import { savedRecordOf } from '../../tv/savedRecordOf'
import { normalizeOrientation } from '../../tv/tvOrientation'
import { type WindowTv } from '../../window/savedTvs'
import { tvKeyOf } from '../../../shared/tvKeys'

const longestWaitMs = 3000
const lookAgainMs = 50

/**
 * TVs that haven't reported their orientation within three seconds. Later sends to these TVs don't wait for it again.
 */
const silentTvs = new Set<string | null>()

/**
 * Connects a TV, and returns its saved record. Waits up to three seconds for the TV's orientation, which a new TV
 * reports shortly after it has connected. Call this before you render pictures for the TV, because the size of the
 * pictures depends on the orientation.
 */
export async function connectAndAwaitOrientation(
  tv: WindowTv,
  options?: Parameters<typeof reachTv>[1],
): Promise<WindowTv> {
  await reachTv(tv, options)
  const key = tvKeyOf(tv)
  const end = Date.now() + longestWaitMs
  while (!silentTvs.has(key) && !isOrientationKnown(savedRecordOf(tv)) && Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  const saved = savedRecordOf(tv)
  if (!isOrientationKnown(saved)) silentTvs.add(key)
  return saved
}

const isOrientationKnown = ({ orientation }: WindowTv) => normalizeOrientation(orientation) !== null
