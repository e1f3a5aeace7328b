import { showsOnlyScenes } from '../../../shared/automationActions'
import type { Wall } from '../../../shared/bridge/settings'
import type { CollectionsById } from '../../collections/userCollection'
import type { WindowTv } from '../../window/savedTvs'
import type { AutomationFormState } from '../form/formState'
import { problemOf, settingsOf, type StepFormState } from '../form/stepFormState'
import { stepTypeOf, type StepContext } from '../stepTypes'
import { tvKeyOf } from '../../../shared/tvKeys'

/**
 * Whether the wizard can leave the page "Action". This may read thousands of pictures, so don't call it at each key
 * press.
 */
export function isActionReady(
  steps: readonly StepFormState[],
  activeStep: number,
  collections: CollectionsById,
  others: Omit<StepContext, 'collections'> = {},
): boolean {
  const context = { ...others, collections }
  const active = steps[activeStep]!
  return (
    !steps.some((step) => problemOf(step, context)) &&
    !stepTypeOf(active)?.isEmpty?.(settingsOf(active), context)
  )
}

export function isTargetReady(
  form: AutomationFormState,
  walls: readonly Wall[],
  tvs: readonly WindowTv[],
): boolean {
  const { steps, multiTarget, targetType, targetDeviceKey } = form
  if (showsOnlyScenes(steps) || multiTarget?.kind === 'all') return true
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
