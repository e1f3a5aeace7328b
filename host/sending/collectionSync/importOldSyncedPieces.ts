import type { ListedTvSync, SyncStatusItem } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import type { SyncedPiece } from '../uploadLedger'

const IS_DONE = 'syncedPiecesAreInLedger'

/**
 * Earlier versions stored which pieces belong to a collection in the status of its last sync. This copies them to the
 * ledger, once.
 */
export async function importOldSyncedPieces({
  storage,
  library,
  uploadLedger,
}: Pick<Host, 'storage' | 'library' | 'uploadLedger'>): Promise<void> {
  if (storage.view(IS_DONE)) return
  const syncs = await library.listTvSyncStatuses()
  for (const tvKey of new Set(syncs.map((sync) => sync.tvKey))) {
    const pieces = syncs.filter((sync) => sync.tvKey === tvKey).flatMap(piecesOf)
    await uploadLedger.addOldSyncedPieces({ deviceKey: tvKey }, pieces)
  }
  await storage.atomicWrite(IS_DONE, true)
}

const piecesOf = ({ collectionId, items }: ListedTvSync): SyncedPiece[] =>
  Object.values(items ?? {}).flatMap((item) => {
    const { imageHash: hash, contentId, categoryId, uploadedAt, version, syncItemId } = item
    if (!hash || !contentId) return []
    const entry = { contentId, categoryId, uploadedAt: uploadedAt ?? '', ...(version && { version }) }
    return [{ hash, entry, purpose: { collectionId, syncItemId }, isOwn: isOwned(item) }]
  })

/** True if a sync of this collection sent the picture. False if the TV had it before. */
const isOwned = ({ ownedUpload, status }: SyncStatusItem): boolean => ownedUpload || status === 'uploaded'
