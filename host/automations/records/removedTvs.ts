import { isDeepStrictEqual } from 'node:util'
import { readTarget } from '../../../shared/automations/automationTarget'
import type { Automation } from '../../../shared/bridge/automations'

/** The `lastError` of an automation that was switched off because its TV was removed. */
export const TARGET_TV_GONE_MESSAGE = 'Target TV is no longer available'
const missedWithoutTv = 'Its time passed while its TV was removed.'

export const isOffBecauseTvWasRemoved = ({ enabled, lastError }: Automation): boolean =>
  !enabled && lastError === TARGET_TV_GONE_MESSAGE

/** The keys of the saved TVs, now and when they were last compared with the automations. */
interface SavedTvs {
  now: readonly string[]
  /** Missing at the first comparison, for example after an update from an earlier version of Orvella. */
  before?: readonly string[]
}

/**
 * Returns the changes that switch an automation off if its TV was removed, and on again if its TV was added again. A
 * one-time automation whose time has passed stays off. Null if nothing changes.
 */
export function patchForRemovedOrAddedTv(
  automation: Automation,
  { now, before }: SavedTvs,
  time: number,
): Partial<Automation> | null {
  const { enabled, runType, oneTimeAt, targetType, targetDeviceKey: tvKey } = automation
  if (targetType !== 'specific-tv' || !tvKey) return null
  if (!now.includes(tvKey)) return enabled ? { enabled: false, lastError: TARGET_TV_GONE_MESSAGE } : null
  if (!isOffBecauseTvWasRemoved(automation) || before?.includes(tvKey)) return null
  // Earlier versions left automations off when their TV was added again. The user may have got used to this, so such an
  // automation stays off.
  if (!before) return { lastError: null }
  // A one-time automation whose time has passed stays off, because it would run at once if it was switched on.
  const isMissed = runType === 'one-time' && Date.parse(oneTimeAt ?? '') <= time
  return isMissed ? { lastError: missedWithoutTv } : { enabled: true, lastError: null }
}

/**
 * Completes a user's changes to an automation that was switched off because its TV was removed. If the user has chosen
 * another TV, the automation is switched on again. After other changes, it stays as the user has left it, even if the
 * TV is added again.
 */
export function withReactivationIfTvChanged(
  current: Automation,
  changes: Partial<Automation>,
): Partial<Automation> {
  if (!isOffBecauseTvWasRemoved(current)) return changes
  const isMoved = !isDeepStrictEqual(readTarget({ ...current, ...changes }), readTarget(current))
  return { ...(isMoved && { enabled: true }), ...changes, lastError: null }
}
