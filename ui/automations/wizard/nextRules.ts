import type { Wall } from '../../../shared/bridge/settings'
import type { UserCollection } from '../../collections/userCollection'
import type { WindowTv } from '../../window/savedTvs'
import { tvKeyOf } from '../../window/savedTvs'
import { buildImagePool } from '../form/artworkSnapshots'
import { allSteps, isStepIncomplete, type AutomationFormState } from '../form/formState'

export const showsScenesOnly = (form: AutomationFormState): boolean =>
  allSteps(form).every(({ actionType }) => actionType === 'show-scene')

/** The pictures that a random step can pick among. */
export const poolOf = (
  { selectedCollectionIds }: Pick<AutomationFormState, 'selectedCollectionIds'>,
  collections: readonly UserCollection[],
) => buildImagePool(collections.filter(({ id }) => selectedCollectionIds.includes(String(id))))

/** Whether the page "Action" is complete. `pool` is that of the step on the page. */
export const isActionReady = (
  form: AutomationFormState,
  active: AutomationFormState,
  pool: readonly unknown[],
): boolean =>
  !allSteps(form).some(isStepIncomplete) &&
  !(
    active.actionType === 'display-random-artwork' &&
    active.randomSource !== 'tv-tracking' &&
    pool.length === 0
  )

export function isTargetReady(
  form: AutomationFormState,
  walls: readonly Wall[],
  tvs: readonly WindowTv[],
): boolean {
  const { multiTarget, targetType, targetDeviceKey } = form
  if (showsScenesOnly(form) || multiTarget?.kind === 'all') return true
  if (multiTarget?.kind === 'wall') return walls.some(({ id }) => id === multiTarget.wallId)
  return (
    targetType === 'specific-tv' &&
    targetDeviceKey !== '' &&
    tvs.some((tv) => tvKeyOf(tv) === targetDeviceKey)
  )
}

export function isTimingReady(form: AutomationFormState): boolean {
  if (!form.scheduled) return true
  if (form.runType === 'one-time') return Boolean(form.oneTimeDate && form.oneTimeTime)
  return form.scheduleKind === 'interval' || Boolean(form.time)
}
