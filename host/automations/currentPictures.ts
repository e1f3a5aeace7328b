import { stepsOf } from '../../shared/automationActions'
import type { AutomationStep, Schedule, ScheduleAction } from '../../shared/bridge/automations'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'

const ANSWER_MS = 10_000

/**
 * The automation with the pictures that its collections have now, as the window knows them. The stored ones count when
 * it can't say. Nothing of this is stored: two computers would write over each other's automations.
 */
export async function withCurrentPictures(
  { assistantWindowRequests }: Pick<Host, 'assistantWindowRequests'>,
  schedule: Schedule,
): Promise<Schedule> {
  const { action } = schedule
  const steps = stepsOf(action)
  if (!steps.some(keepsPictures)) return schedule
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

const keepsPictures = ({ type, params }: AutomationStep): boolean =>
  type === 'sync-collection' || (type === 'display-random-artwork' && params.randomSource !== 'tv-tracking')

/** The window needs none of them, and there may be thousands. */
const withoutPictures = ({ type, params }: AutomationStep) => ({
  type,
  params: { ...params, imagePool: [], remoteImages: [] },
})

function withPicturesOf(step: AutomationStep, now: AutomationStep | null): AutomationStep {
  if (step.type === 'sync-collection' && now?.type === step.type) {
    return { ...step, params: { ...step.params, remoteImages: now.params.remoteImages } }
  }
  if (step.type === 'display-random-artwork' && now?.type === step.type) {
    return { ...step, params: { ...step.params, imagePool: now.params.imagePool } }
  }
  return step
}
