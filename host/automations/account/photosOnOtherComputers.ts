import { isDeepStrictEqual } from 'node:util'
import { withStepsChanged } from '../../../shared/automations/automationActions'
import { isOriginalOnlyOnThisComputer } from '../../../shared/artwork/isOriginalOnlyOnThisComputer'
import type { AutomationAction, AutomationStep, SyncCollectionStep } from '../../../shared/bridge/automations'
import type { CollectionState } from '../../../shared/bridge/library'
import type { LocalCollectionService } from '../../library/localCollectionService'

type Artifacts = CollectionState['localArtifacts']

/**
 * Automations store only the beginning of each photo's id, to keep their records small. This is enough to tell the
 * photos of one collection apart.
 */
const shortenId = (assetId: string): string => String(assetId).slice(0, 8)
const shortIdOf = ({ assetId }: Artifacts[number]): string => shortenId(assetId)

/**
 * For each step that syncs a collection, records which of the user's own photos this computer has. The other computers
 * can't send these photos, but can then say how many are missing. Returns the same action if nothing has changed.
 */
export async function actionWithOwnPhotosRecorded(
  library: Pick<LocalCollectionService, 'getCollectionState'>,
  computerId: string,
  action: AutomationAction,
): Promise<AutomationAction> {
  return withStepsChanged(action, async (step): Promise<AutomationStep> => {
    if (step.type !== 'sync-collection' || !step.params.collectionId) return step
    const { localArtifacts } = await library.getCollectionState(step.params.collectionId)
    const here = localArtifacts.filter(isOriginalOnlyOnThisComputer).map(shortIdOf).sort()
    const { [computerId]: before = [], ...others } = step.params.ownPhotos ?? {}
    if (isDeepStrictEqual(here, before)) return step
    const ownPhotos = here.length > 0 ? { ...others, [computerId]: here } : others
    return { ...step, params: { ...step.params, ownPhotos } }
  })
}

/** How many of the user's own photos in a collection are only on the user's other computers. */
export function countPhotosElsewhere(
  { ownPhotos = {} }: Pick<SyncCollectionStep['params'], 'ownPhotos'>,
  { localArtifacts, removedAssetIds = [] }: Pick<CollectionState, 'localArtifacts' | 'removedAssetIds'>,
): number {
  // Two computers can share a library, and both then record the same photos. If a photo is removed while one of them is
  // off, `ownPhotos` still contains that computer's record of it.
  const known = new Set([...localArtifacts.map(shortIdOf), ...removedAssetIds.map(shortenId)])
  return new Set(
    Object.values(ownPhotos)
      .flat()
      .filter((id) => !known.has(id)),
  ).size
}
