import { isDeepStrictEqual } from 'node:util'
import { readTarget } from '../../shared/automationActions'
import type { Automation } from '../../shared/bridge/automations'

/** The `lastError` of an automation that was switched off because its TV was removed. */
export const missingTv = 'Target TV is no longer available'
const missedWithoutTv = 'Its time passed while its TV was removed.'

export const isOffBecauseTvWasRemoved = ({ enabled, lastError }: Automation): boolean =>
  !enabled && lastError === missingTv

/** The keys of the saved TVs, now and when they were last compared with the automations. */
export interface SavedTvs {
  now: readonly string[]
  /** Missing at the first time, for example after an update from an earlier version of Orvella. */
  before?: readonly string[]
}

/** Whether an automation was switched off because its TV was removed, and the TV has been added again since. */
export const isTvBack = (automation: Automation, { now, before = [] }: SavedTvs): boolean => {
  const { targetDeviceKey: tvKey } = automation
  return (
    isOffBecauseTvWasRemoved(automation) && tvKey !== null && now.includes(tvKey) && !before.includes(tvKey)
  )
}

/**
 * Switches an automation off if its TV was removed, and on again if its TV was added again. Null if nothing changes.
 */
export function changesWithTv(
  automation: Automation,
  tvs: SavedTvs,
  time: number,
): Partial<Automation> | null {
  const { enabled, runType, oneTimeAt, targetType, targetDeviceKey } = automation
  if (targetType !== 'specific-tv' || !targetDeviceKey) return null
  if (enabled && !tvs.now.includes(targetDeviceKey)) return { enabled: false, lastError: missingTv }
  if (!isTvBack(automation, tvs)) return null
  // Earlier versions left automations off when their TV was added again. The user may have wanted that since.
  if (!tvs.before) return { lastError: null }
  // A one-time automation would run at once if it was switched on after its time.
  const isMissed = runType === 'one-time' && Date.parse(oneTimeAt ?? '') <= time
  return isMissed ? { lastError: missedWithoutTv } : { enabled: true, lastError: null }
}

/**
 * Completes a user's changes to an automation that was switched off because its TV was removed. If the user has chosen
 * another TV, the automation is switched on again. After other changes, it stays as the user has left it, even if the TV
 * is added again.
 */
export function endWaitForRemovedTv(current: Automation, changes: Partial<Automation>): Partial<Automation> {
  if (!isOffBecauseTvWasRemoved(current)) return changes
  const isMoved = !isDeepStrictEqual(readTarget({ ...current, ...changes }), readTarget(current))
  return { ...(isMoved && { enabled: true }), ...changes, lastError: null }
}
