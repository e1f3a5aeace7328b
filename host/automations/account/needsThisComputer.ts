import { stepsOf } from '../../../shared/automations/automationActions'
import { isOriginalOnlyOnThisComputer } from '../../../shared/artwork/isOriginalOnlyOnThisComputer'
import { showsFilesOfThisComputer } from '../../../shared/automations/automationPictures'
import type { Automation } from '../../../shared/bridge/automations'
import { requestedDeletionScopeOf } from '../../../shared/automations/clearingTvs'
import type { LocalCollectionService } from '../../library/localCollectionService'
import type { SceneService } from '../../scenes/sceneService'

interface Context {
  library: Pick<LocalCollectionService, 'getCollectionState'>
  scenes: Pick<SceneService, 'get'>
}

/**
 * Whether an automation needs files or scenes that only this computer has. Such automations aren't stored on the
 * account, because they would fail on other computers.
 */
export async function needsThisComputer(
  { library, scenes }: Context,
  action: Automation['action'],
): Promise<boolean> {
  for (const step of stepsOf(action)) {
    if (showsFilesOfThisComputer(step)) return true
    if (step.type === 'show-scene' && scenes.get(step.params.sceneId)?.wallId === null) return true
    if (step.type !== 'sync-collection' || !step.params.collectionId) continue
    const { isLocalOnly, localArtifacts } = await library.getCollectionState(step.params.collectionId)
    // Other computers can't send this computer's own photos. If they ran a sync that also deletes old pieces, these
    // photos would be missing on the TV.
    const clears = requestedDeletionScopeOf(step.params) !== 'none'
    if (isLocalOnly || (clears && localArtifacts.some(isOriginalOnlyOnThisComputer))) return true
  }
  return false
}
