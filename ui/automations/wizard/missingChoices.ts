import { showsOnlyScenes } from '../../../shared/automations/automationActions'
import type { Wall } from '../../../shared/bridge/settings'
import type { CollectionsById } from '../../collections/userCollection'
import type { WindowTv } from '../../window/savedTvs'
import type { AutomationFormState } from '../form/formState'
import {
  needSingleTv,
  singleTvOnlyText,
  whyStepCannotBeSaved,
  settingsOf,
  type StepFormState,
} from '../form/stepFormState'
import { findStepTypeEntry, type StepContext } from '../stepTypes'
import { tvKeyOf } from '../../../shared/tvKeys'

/**
 * Says what the user still has to choose on the wizard's page "Action". Null if nothing is missing. For the active
 * step, also checks whether its pictures can be sent. This may read thousands of pictures, so don't repeat it at each
 * key press.
 */
export function whyActionIsIncomplete(
  steps: readonly StepFormState[],
  activeStep: number,
  collections: CollectionsById,
  others: Omit<StepContext, 'collections'> = {},
): string | null {
  const context = { ...others, collections }
  const problem = steps.map((step) => whyStepCannotBeSaved(step, context)).find(Boolean)
  if (problem) return problem
  const active = steps[activeStep]!
  const isEmpty = findStepTypeEntry(active)?.isEmpty?.(settingsOf(active), context)
  return isEmpty ? 'Choose collections that have saved artwork' : null
}

/** Also returns "Choose a TV" if the target is the primary TV, because the wizard doesn't offer this target. */
export function whyTargetIsIncomplete(
  form: AutomationFormState,
  walls: readonly Wall[],
  tvs: readonly WindowTv[],
): string | null {
  const { steps, multiTarget, targetType, targetDeviceKey } = form
  if (multiTarget && needSingleTv(steps)) return singleTvOnlyText
  if (showsOnlyScenes(steps) || multiTarget?.kind === 'all') return null
  const isChosen =
    multiTarget?.kind === 'wall'
      ? walls.some(({ id }) => id === multiTarget.wallId)
      : targetType === 'specific-tv' &&
        targetDeviceKey !== '' &&
        tvs.some((tv) => tvKeyOf(tv) === targetDeviceKey)
  return isChosen ? null : 'Choose a TV'
}

export function whyTimeIsIncomplete(form: AutomationFormState): string | null {
  if (!form.scheduled) return null
  if (form.runType === 'one-time')
    return form.oneTimeDate && form.oneTimeTime ? null : 'Choose a date and a time'
  return form.scheduleKind === 'interval' || form.time ? null : 'Choose a time'
}
