import type { AutomationStep, Automation } from '../../shared/bridge/automations'
import { automationFailureText } from '../../shared/bridge/failures'
import {
  describeAutomationAction,
  describeAutomationTarget,
  describeTiming,
} from '../automations/automationSummaries'
import {
  collectionIdsStoredInStep,
  stepWithCurrentPictures,
} from '../automations/form/stepWithCurrentPictures'
import { filterPickableCollections } from '../collections/pickableCollections'
import { collectionsById } from '../collections/userCollection'
import { appStore } from '../appStore'
import { untilStoreSays } from '../store/untilStoreSays'
import { loadPickableCollections } from './loadedUserData'

/**
 * The longest time to check whether loaded collections have new pictures, in milliseconds. After that, the automation
 * runs with the pictures known so far.
 */
const REFRESH_MS = 5_000

/** Describes automations with the same texts as the automations screen. */
export async function describeAutomations({
  schedules: automations,
}: Record<string, unknown>): Promise<unknown> {
  // Uses only collections that are already loaded. Otherwise, the AI app might have to wait for the account, only to
  // get the names of collections.
  const collections = collectionsById(
    filterPickableCollections(appStore.getState().userCollections.collections),
  )
  return ((automations ?? []) as Automation[]).map(({ lastRunStatus, lastError, ...automation }) => ({
    automation_id: automation.id,
    name: automation.name,
    enabled: automation.enabled !== false,
    when: describeTiming(automation),
    does: describeAutomationAction(automation, collections),
    where: describeAutomationTarget(automation),
    last_run: automation.lastRunAt ?? null,
    ...(lastError && {
      last_run_problem: lastRunStatus === 'failed' ? automationFailureText(lastError) : lastError,
    }),
  }))
}

/**
 * Returns the steps with the current pictures of their collections. The result has null in place of a step whose
 * pictures can't be loaded or whose collections were deleted. The host then uses the pictures that are stored in the
 * step, but a step that syncs a collection fails.
 *
 * Throws if the account has ended the user's session. Syncs then also run with their stored pictures, because the
 * collections still exist, and the user may not open the window for weeks.
 */
export async function loadStepsWithCurrentPictures({
  steps,
}: Record<string, unknown>): Promise<(AutomationStep | null)[]> {
  await untilStoreSays(({ auth }) => auth.hasResolvedSession)
  if (appStore.getState().auth.endedUser) throw new Error('The account has ended the session')
  const given = steps as AutomationStep[]
  const ids = given.flatMap(collectionIdsStoredInStep)
  const known = collectionsById(await loadPickableCollections())
  const refreshed = appStore.getActions().userCollections.refreshCollectionsFromAccount(ids)
  const isLate = new Promise((resolve) => setTimeout(resolve, REFRESH_MS))
  // Waits without a time limit if the window knows none of the collections, because the step would then have no
  // pictures. Another computer may have created them a moment ago.
  await (ids.some((id) => known.has(id)) ? Promise.race([refreshed, isLate]) : refreshed)
  const collections = await loadPickableCollections()
  if (!appStore.getState().userCollections.hasLoaded) return given.map(() => null)
  const byId = collectionsById(collections)
  return given.map((step) => stepWithCurrentPictures(step, byId))
}
