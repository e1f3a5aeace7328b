import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { getTargetDimensions, type OrientationMode } from '../../../shared/frameMatting'
import { messageOf } from '../../../shared/messageOf'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { hasOtherOrientation } from '../duplicateFinder'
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
  { tv, collectionId, orientation }: { tv: TvRecord; collectionId: string; orientation: OrientationMode },
  items: readonly SyncItem[],
  listed: ReadonlyMap<string, TvArtItem>,
): Promise<void> {
  try {
    const own = Object.entries(await uploadLedger.getEntries(tv))
    const held = own.filter(([, entry]) => isStillListed(listed, entry))
    // If the TV was turned, this computer's pieces no longer fit it, but another computer may have sent new ones.
    const panel = getTargetDimensions(orientation)
    const fitsTv = ({ contentId }: LedgerEntry) => !hasOtherOrientation(listed.get(contentId!)!, panel)
    const idsOf = (entries: typeof held) =>
      new Set(entries.flatMap(([, entry]) => syncItemIdsIn(entry, collectionId)))
    const known = idsOf(held)
    const fitting = idsOf(held.filter(([, entry]) => fitsTv(entry)))
    const isMissing = (id: string) => isIdOfLibraryFile(id) && !fitting.has(id)
    const missing = new Set(items.map(({ syncItemId }) => syncItemId).filter(isMissing))
    // Each access to a NAS can take seconds.
    if (missing.size === 0) return

    // Files that were sent on their own, and not by a sync, are recognised by their hashes.
    const idsOfFiles = new Map(
      items.map((item) => [item.kind === 'file' ? item.fileHash : null, item.syncItemId]),
    )
    const sent = (await sentFilesOfComputers.readOfOthers(tvKeyOf(tv)))
      .flatMap(Object.entries<LedgerEntry>)
      .filter(([, entry]) => entry.version && isStillListed(listed, entry))
      .sort(([, one], [, other]) => Number(fitsTv(other)) - Number(fitsTv(one)))
    const found = sent.flatMap(([hash, entry]): SyncedPiece[] => {
      const { contentId, categoryId, uploadedAt, version } = entry
      const piece = { contentId, categoryId, uploadedAt, version, collections: {} }
      return [...syncItemIdsIn(entry, collectionId), idsOfFiles.get(hash) ?? '']
        .filter((id) => (fitsTv(entry) || !known.has(id)) && missing.delete(id))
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
