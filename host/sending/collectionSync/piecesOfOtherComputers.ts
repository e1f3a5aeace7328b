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
/** The hash of a sent file, and what the upload ledger knows about it. */
type SentFile = [hash: string, entry: LedgerEntry]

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
  const panel = getTargetDimensions(orientation)
  const isOnTv = ([, entry]: SentFile) => isStillListed(listed, entry)
  const fitsTv = ([, entry]: SentFile) => !hasOtherOrientation(listed.get(entry.contentId!)!, panel)
  const syncItemIdsOf = ([, entry]: SentFile) => syncItemIdsIn(entry, collectionId)
  try {
    const own = Object.entries(await uploadLedger.getEntries(tv))
    const known = new Set(own.filter(isOnTv).flatMap(syncItemIdsOf))
    // If the TV was turned, this computer's pieces no longer fit it, but another computer may have sent new ones.
    const fitting = new Set(own.filter(isOnTv).filter(fitsTv).flatMap(syncItemIdsOf))
    const wanted = items.filter(({ syncItemId }) => isIdOfLibraryFile(syncItemId) && !fitting.has(syncItemId))
    // Each access to a NAS can take seconds.
    if (wanted.length === 0) return

    const records = await sentFilesOfComputers.readOfOthers(tvKeyOf(tv))
    // Without a date, a piece can't be told from a later one with the same id.
    const sent = records
      .flatMap(Object.entries<LedgerEntry>)
      .filter((file) => file[1].version && isOnTv(file))
    // Files that were sent on their own, and not by a sync, are recognised by their hashes.
    const idsOfFiles = new Map(
      items.map((item) => [item.kind === 'file' ? item.fileHash : null, item.syncItemId]),
    )
    // If a picture has several pieces, the last entry counts, so those that fit the TV come last.
    const pieces = new Map(
      [...sent.filter((file) => !fitsTv(file)), ...sent.filter(fitsTv)].flatMap((file) =>
        [...syncItemIdsOf(file), idsOfFiles.get(file[0]) ?? ''].map((id) => [id, file] as const),
      ),
    )
    const found = wanted.flatMap(({ syncItemId }): SyncedPiece[] => {
      const piece = pieces.get(syncItemId)
      if (!piece || (known.has(syncItemId) && !fitsTv(piece))) return []
      const [hash, { contentId, categoryId, uploadedAt, version }] = piece
      const entry = { contentId, categoryId, uploadedAt, version, collections: {} }
      return [{ hash, entry, purpose: { collectionId, syncItemId }, wasSentBySync: true }]
    })
    if (found.length === 0) return
    // Removes the ledger's entries of deleted pieces, because `addMissingPieces` doesn't replace existing entries.
    const names = new Set(found.flatMap(({ hash, entry }) => [hash, entry.contentId]))
    const outdated = own
      .filter(([hash, { contentId }]) => names.has(hash) || names.has(contentId))
      .flatMap((file) => (isOnTv(file) ? [] : (file[1].contentId ?? [])))
    await uploadLedger.removeByContentIds(tv, outdated)
    await uploadLedger.addMissingPieces(tv, found)
  } catch (error) {
    console.warn('[CollectionSync] Could not read what other computers have sent:', messageOf(error))
  }
}
