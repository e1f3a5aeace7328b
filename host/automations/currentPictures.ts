import { stepsOf } from '../../shared/automationActions'
import type { AutomationStep, Schedule, ScheduleAction } from '../../shared/bridge/automations'
import type { JsonObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import { stepTypeOf } from './stepTypes'

const ANSWER_MS = 10_000

/**
 * Returns the automation with the current pictures of its collections, which the window knows. If the window doesn't
 * answer, the stored pictures are used. The result isn't stored, because two computers would overwrite each other's
 * automations.
 */
export async function withCurrentPictures(
  { assistantWindowRequests }: Pick<Host, 'assistantWindowRequests'>,
  schedule: Schedule,
): Promise<Schedule> {
  const { action } = schedule
  const steps = stepsOf(action)
  if (!steps.some(picturesIn)) return schedule
  const rebuilt = await assistantWindowRequests
    .askAssistantRenderer('rebuildSteps', { steps: steps.map(withoutPictures) }, { timeoutMs: ANSWER_MS })
    .catch((error: unknown) => {
      console.warn(`[Scheduler] ${schedule.id} runs with its stored pictures: ${messageOf(error)}`)
    })
  if (!Array.isArray(rebuilt)) return schedule
  const current = steps.map((step, index) => withPicturesOf(step, rebuilt[index] as AutomationStep | null))
  const next =
    action.type === 'sequence'
      ? { ...action, params: { ...action.params, steps: current } }
      : (current[0] as ScheduleAction)
  return { ...schedule, action: next }
}

/** The parameter in which a step stores the pictures of its collections. Null for other steps. */
const picturesIn = (step: AutomationStep) => stepTypeOf(step)?.picturesIn?.(step.params) ?? null

/** Leaves out the stored pictures. There may be thousands, and the window doesn't need them. */
const withoutPictures = ({ type, params }: AutomationStep) => ({
  type,
  params: { ...params, imagePool: [], remoteImages: [] },
})

function withPicturesOf(step: AutomationStep, current: AutomationStep | null): AutomationStep {
  const name = picturesIn(step)
  if (!name || current?.type !== step.type) return step
  const { [name]: pictures } = current.params as unknown as JsonObject
  return { ...step, params: { ...step.params, [name]: pictures } } as AutomationStep
}
