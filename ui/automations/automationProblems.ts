import { SCENE_ACTION, showsOnlyScenes, stepsOf } from '../../shared/automations/automationActions'
import { readTarget, multiTvTargetOf } from '../../shared/automations/automationTarget'
import { showsFilesOfThisComputer } from '../../shared/automations/automationPictures'
import { automationFailureText } from '../../shared/bridge/failures'
import type { Automation } from '../../shared/bridge/automations'
import { tvKeyOf } from '../../shared/tvKeys'
import { useStoreState } from '../appStore'
import { isMissingFromAccount } from '../collections/records/missingFromAccount'
import type { UserCollection } from '../collections/userCollection'
import type { WindowTv } from '../window/savedTvs'
import { needSingleTv, singleTvOnlyText } from './form/stepFormState'
import { collectionIdsStoredInStep } from './form/stepWithCurrentPictures'

/**
 * What the user should know about a stored automation: why it can't run, why its last run failed, or what the last run
 * couldn't do.
 */
export interface AutomationProblem {
  text: string
  isFailure: boolean
}

type List = readonly { id: string }[]

/** The TVs, walls, scenes and collections that exist now. A list is null until it is loaded. */
interface Usable {
  tvs: readonly WindowTv[]
  walls: List | null
  scenes: List | null
  collections: readonly UserCollection[] | null
  otherUsersCollectionIds: readonly string[]
}

/**
 * Returns a function that describes an automation's problem, or returns null if it has none. `scenes` is null until the
 * scenes are loaded.
 */
export function useDescribeProblem(scenes: List | null) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const walls = useStoreState((state) => (state.walls.isLoaded ? state.walls.items : null))
  // If the account has ended the session, the window doesn't show the user's collections, but automations still use
  // them.
  const collections = useStoreState(({ auth, userCollections }) =>
    userCollections.hasLoaded && !auth.endedUser ? userCollections.collections : null,
  )
  const otherUsersCollectionIds = useStoreState((state) => state.userCollections.otherUsersCollectionIds)
  const usable = { tvs, walls, scenes, collections, otherUsersCollectionIds }
  return (automation: Automation) => describeProblem(automation, usable)
}

function describeProblem(automation: Automation, usable: Usable): AutomationProblem | null {
  const { action, lastRunStatus, lastError } = automation
  const steps = stepsOf(action)
  const target = readTarget(automation)
  const failure = (text: string) => ({ text, isFailure: true })
  if (multiTvTargetOf(action) && needSingleTv(steps)) return failure(singleTvOnlyText)
  const isGone = target.kind === 'tv' && !usable.tvs.some((tv) => tvKeyOf(tv) === target.tvKey)
  if (isGone && !showsOnlyScenes(steps)) {
    return failure(`${target.name || 'Its TV'} was removed. Add the TV again, or choose another one.`)
  }
  const missing = findMissing(automation, usable)
  if (missing) return failure(`Its ${missing} is no longer available. Choose another one.`)
  if (!lastError) return null
  return lastRunStatus === 'failed'
    ? failure(automationFailureText(lastError))
    : { text: lastError, isFailure: false }
}

/**
 * Says what was deleted although the automation needs it: a wall, a scene or a collection. Null if nothing is missing.
 */
function findMissing(
  { action }: Automation,
  { walls, scenes, collections, otherUsersCollectionIds }: Usable,
): 'wall' | 'scene' | 'collection' | null {
  const isMissing = (list: List | null | undefined, ids: readonly string[]) =>
    Boolean(list) && ids.length > 0 && !list!.some(({ id }) => ids.includes(id))
  const steps = stepsOf(action)
  const target = multiTvTargetOf(action)
  if (target?.kind === 'wall' && !showsOnlyScenes(steps) && isMissing(walls, [target.wallId])) return 'wall'
  const syncable = collections?.filter((collection) => !isMissingFromAccount(collection))
  for (const step of steps) {
    if (step.type === SCENE_ACTION && isMissing(scenes, [step.params.sceneId])) return 'scene'
    const ids = collectionIdsStoredInStep(step)
    if (step.type === 'sync-collection' && isMissing(syncable, ids)) return 'collection'
    // An automation that shows photos of this computer also runs while another user is signed in. The collection with
    // the photos is hidden then, but not missing.
    if (ids.some((id) => otherUsersCollectionIds.includes(id))) continue
    // Pictures from the web can be shown even without their collection, because the step has stored their addresses.
    if (isMissing(collections, ids) && showsFilesOfThisComputer(step)) return 'collection'
  }
  return null
}
