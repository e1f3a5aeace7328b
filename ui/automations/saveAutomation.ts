import toast from 'react-hot-toast'
import type { CollectionsById } from '../collections/userCollection'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'
import type { AutomationFormState } from './form/formState'
import { buildScheduleRecord, asActionChange, withOfferedSpreads } from './form/scheduleRecord'
import { settingsOf, type StepFormState } from './form/stepFormState'
import { stepTypeOf, type StepContext } from './stepTypes'

/**
 * Stores an edited automation. It replaces the automation with this id, or is a new one if the id is null. If that
 * fails, tells the user why and returns false.
 */
export async function saveAutomation(
  form: AutomationFormState,
  id: string | null,
  context: StepContext,
): Promise<boolean> {
  const problem =
    (!form.name.trim() && 'Give the automation a name') ||
    form.steps.map((step) => problemOf(step, context.collections)).find(Boolean)
  if (problem) {
    toast.error(problem)
    return false
  }
  const record = buildScheduleRecord(withOfferedSpreads(form), context)
  try {
    if (id) await hostBridge.scheduler.update(id, { ...record, action: asActionChange(record.action!) })
    else await hostBridge.scheduler.create(record)
    toast.success(id ? 'Automation updated' : 'Automation created')
    return true
  } catch (error) {
    console.error('Failed to save automation:', error)
    toast.error(toUserMessage(error, 'Failed to save automation'))
    return false
  }
}

/** Says why a step can't be saved. Null if nothing prevents it. */
function problemOf(step: StepFormState, collections: CollectionsById): string | null {
  const type = stepTypeOf(step)
  const settings = settingsOf(step)
  return type?.unavailable?.(settings, collections) ?? type?.missing?.(settings) ?? null
}
