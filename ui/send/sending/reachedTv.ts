import { reachTv } from '../../tv/reachTv'
import { normalizeOrientation } from '../../tv/tvOrientation'
import { isSameTv, tvKeyOf, type WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'

const longestWaitMs = 3000
const lookAgainMs = 50

/** These TVs don't tell how they hang, so nobody waits for it again. */
const silentTvs = new Set<string | null>()

interface ReachedTvOptions {
  /** Called when connecting takes a moment. */
  onConnecting?: () => void
  /** False while the caller has yet to follow what the TV has told. */
  isPrepared?: () => boolean
}

/**
 * Connects the TV that pictures are made for, and answers its saved record. Only a connected TV tells how it hangs, and
 * the pictures need that, so a new TV gets a moment for it.
 */
export async function reachedTv(
  tv: WindowTv,
  { onConnecting, isPrepared = () => isOrientationKnown(savedRecordOf(tv)) }: ReachedTvOptions = {},
): Promise<WindowTv> {
  await reachTv(tv, { onConnecting })
  const key = tvKeyOf(tv)
  const end = Date.now() + longestWaitMs
  while (!silentTvs.has(key) && !isPrepared() && Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  const saved = savedRecordOf(tv)
  if (!isOrientationKnown(saved)) silentTvs.add(key)
  return saved
}

const savedRecordOf = (tv: WindowTv): WindowTv =>
  appStore.getState().tvManagement.selectedTVs.find((saved) => isSameTv(saved, tv)) ?? tv

const isOrientationKnown = ({ orientation }: WindowTv) => normalizeOrientation(orientation) !== null
