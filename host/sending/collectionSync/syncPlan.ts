import type { ClearScope, CollectionSyncRequest, PiecesToClear } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import { syncItemIdsIn } from '../purposes'
import { deletionScopeOfSync, isToClear, planPiecesToClear } from './piecesToClear'
import type { RunningSync } from './runningSync'
import { isIdOfLibraryFile, type SyncItem } from './syncItems'
import { hasWrongOrientationAndCanBeRemade } from './syncOrientation'
import { findItemsOnTv, type ItemOnTv, type SyncSituation, type UploadedFile } from './syncSituation'

const emptyCollection = 'This collection is empty, so nothing was changed on the TV.'

/** What a sync does with the pictures of the collection, and with the pieces on the TV. */
export interface SyncPlan {
  /** The pictures that the TV already has, and that stay as they are. */
  present: readonly ItemOnTv[]
  /** The pictures to send, in the collection's order. */
  missing: readonly SyncItem[]
  /** Which old pieces the user wants to delete. */
  clearScope: ClearScope
  /** The pieces to delete. Null if the sync deletes nothing. */
  toClear: PiecesToClear | null
  /** Those of the missing pictures whose old copies are deleted, together with these copies. */
  replaced: readonly ItemOnTv[]
  /**
   * Pictures that were removed from the collection, but stay on the TV, for example because another collection has
   * them.
   */
  released: readonly UploadedFile[]
}

/**
 * Decides what a sync sends and deletes, but changes nothing yet. Throws if an empty collection would replace all art
 * on the TV, or if the library is needed, but its drive is disconnected.
 */
export async function planSync(
  host: Pick<Host, 'library' | 'sentFilesOfComputers'>,
  sync: RunningSync,
  request: CollectionSyncRequest,
  situation: SyncSituation,
): Promise<SyncPlan> {
  const { collectionId, items, listed, uploads, lastSync, orientation } = situation
  const clearScope = deletionScopeOfSync(request, situation)
  if (clearScope === 'all' && items.length === 0) throw new Error(emptyCollection)
  const onTv = findItemsOnTv(situation)
  const { toClear, released } = await planPiecesToClear(host, sync, request, situation, onTv)
  const replaced = onTv.filter(({ entry }) => isToClear(toClear, entry))

  // Another computer that shares the library may have added photos that this computer's own record lacks. While the
  // library's drive is disconnected, these photos seem to be removed from the collection, so this throws.
  const current = new Set(onTv.map(({ entry }) => entry))
  const removed = Object.values(uploads).filter((entry) => isToClear(toClear, entry) && !current.has(entry))
  if (removed.some((entry) => syncItemIdsIn(entry, collectionId).some(isIdOfLibraryFile)))
    await host.library.requireLibrary()

  // The sizes in the TV's list show whether a piece was made for another orientation. They are ignored if the last sync
  // was complete and for the same orientation, because TVs that list wrong sizes would otherwise get the same pictures
  // again in each sync.
  const mayBeTurned = lastSync?.state !== 'completed' || lastSync.orientationMode !== orientation
  const isTurned = ({ item, entry }: ItemOnTv) =>
    mayBeTurned && hasWrongOrientationAndCanBeRemade(item, listed.get(entry.contentId!)!, orientation)
  const present = onTv.filter((one) => !replaced.includes(one) && !isTurned(one))
  const isPresent = new Set(present.map(({ item }) => item))
  const missing = items.filter((item) => !isPresent.has(item))
  return { present, missing, clearScope, toClear, replaced, released }
}
