import type { ListedTvSync, SyncStatusItem } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import type { SyncedPiece } from '../uploadLedger'

const IS_DONE = 'syncedPiecesAreInLedger'

/**
 * Records the synced pieces of each collection in the upload ledger, once after an update of Orvella. Earlier versions
 * of Orvella recorded these pieces in the status of the collection's last sync.
 */
export async function importOldSyncedPieces({
  storage,
  library,
  uploadLedger,
}: Pick<Host, 'storage' | 'library' | 'uploadLedger'>): Promise<void> {
  if (storage.view(IS_DONE)) return
  const syncs = await library.listTvSyncStatuses()
  let isSaved = true
  for (const tvKey of new Set(syncs.map((sync) => sync.tvKey))) {
    const pieces = syncs.filter((sync) => sync.tvKey === tvKey).flatMap(piecesOf)
    isSaved = (await uploadLedger.addMissingPieces({ deviceKey: tvKey }, pieces)) && isSaved
  }
  if (isSaved) await storage.atomicWrite(IS_DONE, true)
}

const piecesOf = ({ collectionId, items }: ListedTvSync): SyncedPiece[] =>
  Object.values(items ?? {}).flatMap((item) => {
    const { imageHash: hash, contentId, categoryId, uploadedAt, version, syncItemId } = item
    if (!hash || !contentId) return []
    const entry = { contentId, categoryId, uploadedAt: uploadedAt ?? '', ...(version && { version }) }
    return [{ hash, entry, purpose: { collectionId, syncItemId }, wasSentBySync: wasSentBySync(item) }]
  })

const wasSentBySync = ({ ownedUpload, status }: SyncStatusItem): boolean =>
  ownedUpload || status === 'uploaded'
