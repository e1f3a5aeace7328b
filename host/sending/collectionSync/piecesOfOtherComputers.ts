import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { isStillListed } from '../isStillListed'
import { syncItemIdsIn } from '../purposes'
import type { LedgerEntry, SyncedPiece } from '../uploadLedger'
import { isIdOfLibraryFile, type SyncItem } from './syncItems'

type Services = Pick<Host, 'sentFilesOfComputers' | 'uploadLedger'>

/**
 * Adds those of the collection's pictures to the upload ledger that another computer has sent to the TV. The TV must
 * still list their pieces with the same dates, because the other computer's record may be outdated. Never throws.
 */
export async function addPiecesOfOtherComputers(
  { sentFilesOfComputers, uploadLedger }: Services,
  { tv, collectionId }: { tv: TvRecord; collectionId: string },
  items: readonly SyncItem[],
  listed: ReadonlyMap<string, TvArtItem>,
): Promise<void> {
  try {
    const own = Object.entries(await uploadLedger.getEntries(tv))
    const held = own.filter(([, entry]) => isStillListed(listed, entry))
    const known = new Set(held.flatMap(([, entry]) => syncItemIdsIn(entry, collectionId)))
    const isMissing = (id: string) => isIdOfLibraryFile(id) && !known.has(id)
    const missing = new Set(items.map(({ syncItemId }) => syncItemId).filter(isMissing))
    // Each access to a NAS can take seconds.
    if (missing.size === 0) return

    // Files that were sent on their own, and not by a sync, are recognised by their hashes.
    const idsOfFiles = new Map(
      items.map((item) => [item.kind === 'file' ? item.fileHash : null, item.syncItemId]),
    )
    const sent = (await sentFilesOfComputers.readOfOthers(tvKeyOf(tv))).flatMap(Object.entries<LedgerEntry>)
    const found = sent.flatMap(([hash, entry]): SyncedPiece[] => {
      const { contentId, categoryId, uploadedAt, version } = entry
      if (!version || !isStillListed(listed, entry)) return []
      const piece = { contentId, categoryId, uploadedAt, version, collections: {} }
      return [...syncItemIdsIn(entry, collectionId), idsOfFiles.get(hash) ?? '']
        .filter((syncItemId) => missing.delete(syncItemId))
        .map((syncItemId) => ({
          hash,
          entry: piece,
          purpose: { collectionId, syncItemId },
          wasSentBySync: true,
        }))
    })
    if (found.length === 0) return
    // Otherwise, the entries of deleted pieces would take precedence over the found ones.
    const names = new Set(found.flatMap(({ hash, entry }) => [hash, entry.contentId]))
    const outdated = own.flatMap(([hash, entry]) => {
      const { contentId } = entry
      const isInTheWay = names.has(hash) || names.has(contentId)
      return contentId && isInTheWay && !isStillListed(listed, entry) ? contentId : []
    })
    await uploadLedger.removeByContentIds(tv, outdated)
    await uploadLedger.addMissingPieces(tv, found)
  } catch (error) {
    console.warn('[CollectionSync] Could not read what other computers have sent:', messageOf(error))
  }
}
