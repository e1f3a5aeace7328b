import toast from 'react-hot-toast'
import type { Automation } from '../../shared/bridge/automations'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'
import type { AutomationFormState } from './form/formState'
import {
  automationFromForm,
  automationChangesFromForm,
  formFromAutomation,
  replaceUnavailableSpreads,
} from './form/formConversion'
import { needSingleTv, singleTvOnlyText, whyStepCannotBeSaved } from './form/stepFormState'
import type { StepContext } from './stepTypes'

/**
 * Stores a new automation, or the user's changes to an existing one. `automation` is the existing record as it was when
 * the wizard opened, or null for a new automation. If the automation can't be stored, tells the user why and returns
 * false.
 */
export async function saveAutomation(
  form: AutomationFormState,
  automation: Automation | null,
  context: StepContext,
): Promise<boolean> {
  const problem =
    (!form.name.trim() && 'Give the automation a name') ||
    form.steps.map((step) => whyStepCannotBeSaved(step, context)).find(Boolean) ||
    (form.multiTarget && needSingleTv(form.steps) && singleTvOnlyText)
  if (problem) {
    toast.error(problem)
    return false
  }
  const next = replaceUnavailableSpreads(form)
  try {
    if (automation) {
      const before = replaceUnavailableSpreads(formFromAutomation(automation))
      await hostBridge.scheduler.update(automation.id, automationChangesFromForm(next, before, context))
    } else await hostBridge.scheduler.create(automationFromForm(next, context))
    toast.success(automation ? 'Automation updated' : 'Automation created')
    return true
  } catch (error) {
    console.error('Failed to save automation:', error)
    toast.error(toUserMessage(error, 'Failed to save automation'))
    return false
  }
}
