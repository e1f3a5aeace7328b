import type { ClearScope, CollectionSyncRequest, PiecesToClear } from '../../../shared/bridge/library'
import { requestedDeletionScopeOf } from '../../../shared/clearingAutomations'
import type { Host } from '../../host'
import type { RunningSync } from './runningSync'
import {
  datesOfAllPieces,
  datesOfPieces,
  datesOfPiecesStillToClear,
  splitRemovedIntoKeepAndDelete,
  type ItemOnTv,
  type SyncSituation,
} from './syncPlan'

type Services = Pick<Host, 'library' | 'uploadLedger'>

/** Which old pieces this sync deletes. A resumed sync only deletes what the user had agreed to before. */
export const deletionScopeOfSync = (
  request: CollectionSyncRequest,
  { lastSync }: SyncSituation,
): ClearScope =>
  request.resume ? (lastSync?.toClear && lastSync.clearScope) || 'none' : requestedDeletionScopeOf(request)

/**
 * Finds the pieces that a sync deletes from the TV, as the user has agreed. For a resumed sync, these are the pieces
 * that it hadn't deleted yet. Null if the sync deletes nothing. For removed pictures that stay on the TV, also records
 * that they no longer belong to the collection.
 */
export async function planPiecesToClear(
  services: Services,
  sync: RunningSync,
  request: CollectionSyncRequest,
  situation: SyncSituation,
  onTv: readonly ItemOnTv[],
): Promise<PiecesToClear | null> {
  const { listed, lastSync } = situation
  const clearScope = deletionScopeOfSync(request, situation)
  const confirmedAt = new Date().toISOString()
  if (clearScope === 'none') return null
  const left = request.resume ? lastSync?.toClear : null
  if (clearScope === 'all' && !left) return { confirmedAt, pieces: datesOfAllPieces(listed) }

  const current = datesOfPieces(onTv, listed)
  const removed = await releaseRemovedPictures(services, sync, situation, onTv)
  if (!left) return { confirmedAt, pieces: { ...current, ...removed } }
  // `waiting` also has pieces of pictures that were removed from the collection. Another collection may need them now, so
  // only those in `removed` are deleted, unless the user wanted to delete everything.
  const waiting = Object.entries(datesOfPiecesStillToClear(left, situation)).filter(
    ([id]) => clearScope === 'all' || Object.hasOwn(current, id),
  )
  const isConfirmedAgain = request.clearScope && request.clearScope !== 'none'
  return {
    confirmedAt: isConfirmedAgain ? confirmedAt : left.confirmedAt,
    pieces: { ...Object.fromEntries(waiting), ...removed },
  }
}

/**
 * Returns the pieces of pictures that were removed from the collection, and that nothing else needs on this TV. Records
 * that the other removed pictures no longer belong to this collection.
 */
async function releaseRemovedPictures(
  services: Services,
  sync: RunningSync,
  situation: SyncSituation,
  onTv: readonly ItemOnTv[],
): Promise<PiecesToClear['pieces']> {
  const others = await collectionsSyncedTo(services, sync)
  const { toKeep, toDelete } = splitRemovedIntoKeepAndDelete(situation, onTv, others)
  // Without this, a picture that was removed from two collections would never be deleted, because each collection's sync
  // would keep it for the other collection.
  await services.uploadLedger.removeCollectionFromEntries(
    sync.tv,
    sync.ids.collectionId,
    toKeep.map(({ hash }) => hash),
  )
  return datesOfPieces(toDelete, situation.listed)
}

/**
 * The ids of the collections that were synced to this TV. Deleted collections are left out, because their statuses are
 * deleted with them.
 */
export async function collectionsSyncedTo(
  { library }: Pick<Services, 'library'>,
  { ids }: RunningSync,
): Promise<Set<string>> {
  const syncs = await library.listTvSyncStatuses()
  return new Set(syncs.flatMap(({ tvKey, collectionId }) => (tvKey === ids.tvKey ? collectionId : [])))
}
