import type { AutomationStep } from '../../../shared/bridge/automations'
import type { JsonObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import type { Host } from '../../host'
import type { RunContext } from '../runs/automationRuns'
import { findStepTypeDefinition } from './stepTypes'

/**
 * The longest time to wait for the window's answer. The window may have to wait for the account first, which can take
 * 30 seconds without internet.
 */
const ANSWER_MS = 45_000

/**
 * Returns a step with the current pictures of its collections, which only the window knows. These pictures are used for
 * this run and not stored, because two computers would overwrite each other's pictures. Throws if the collection of a
 * sync was deleted or can't be read.
 *
 * If the window doesn't answer, the step keeps the pictures that are stored in the automation. They may be outdated, so
 * a sync then deletes nothing on the TV, unless the user has started the run and all stored pictures can be fetched.
 */
export async function fetchStepWithCurrentPictures(
  { mainWindowRequests, account }: Pick<Host, 'mainWindowRequests' | 'account'>,
  step: AutomationStep,
  source: RunContext['source'],
): Promise<AutomationStep> {
  const type = findStepTypeDefinition(step)
  const name = type && 'showArt' in type && type.picturesIn(step.params)
  if (!name) return step
  const answer = await mainWindowRequests
    .ask('rebuildSteps', { steps: [withoutPictures(step)] }, { timeoutMs: ANSWER_MS })
    .catch((error: unknown) => {
      console.warn(`[Scheduler] A step runs with its stored pictures: ${messageOf(error)}`)
    })
  if (!Array.isArray(answer)) {
    const isPlanned = source === 'cron' || source === 'one-time'
    return isPlanned || !(await canBeComplete(account, step)) ? withoutDeletions(step) : step
  }
  const current = answer[0] as AutomationStep | null
  if (current?.type === step.type) {
    const { [name]: pictures } = current.params as unknown as JsonObject
    return { ...step, params: { ...step.params, [name]: pictures } } as AutomationStep
  }
  if (step.type !== 'sync-collection') return step
  throw new Error("This automation's collection isn't available. Nothing was changed on the TV.")
}

/**
 * Whether all stored pictures of a step can be fetched now. False if a sync needs pictures from the web, but the
 * account can't be reached: there is probably no internet.
 */
async function canBeComplete(account: Host['account'], step: AutomationStep): Promise<boolean> {
  if (step.type !== 'sync-collection' || !step.params.remoteImages?.length) return true
  return account.getAutomations().then(
    () => true,
    () => false,
  )
}

/** Leaves out the stored pictures. There may be thousands, and the window doesn't need them. */
const withoutPictures = ({ type, params }: AutomationStep) => ({
  type,
  params: { ...params, imagePool: [], remoteImages: [] },
})

const withoutDeletions = (step: AutomationStep): AutomationStep =>
  step.type === 'sync-collection'
    ? { ...step, params: { ...step.params, clearExisting: false, clearScope: 'none' } }
    : step
