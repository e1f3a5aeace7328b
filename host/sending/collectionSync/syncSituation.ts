import type { CollectionSyncRequest, TvSyncStatus } from '../../../shared/bridge/library'
import type { TvArtItem } from '../../../shared/bridge/tv'
import type { OrientationMode } from '../../../shared/frameMatting'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import type { Host } from '../../host'
import { isStillListed } from '../isStillListed'
import { syncItemIdsIn } from '../purposes'
import type { LedgerEntry, TvUploads } from '../uploadLedger'
import { addPiecesOfOtherComputers } from './piecesOfOtherComputers'
import type { RunningSync } from './runningSync'
import { withHashesOfSentFiles, withVersionsForOrientation } from './sentFiles'
import { loadSyncItems, type SyncItem } from './syncItems'
import { withUnfittingFilesMarked } from './syncOrientation'

/** The state of a collection and a TV when a sync starts. */
export interface SyncSituation {
  collectionId: string
  /** The orientation in which the TV gets new pictures. */
  orientation: OrientationMode
  items: readonly SyncItem[]
  /** The pieces in the TV's "My Photos", by their content ids. */
  listed: ReadonlyMap<string, TvArtItem>
  /** The upload ledger's entries for this TV. */
  uploads: TvUploads
  /** The status of the last sync of this collection to this TV. */
  lastSync: TvSyncStatus | null
}

export interface UploadedFile {
  hash: string
  entry: LedgerEntry
}

/** A picture of the collection, with the upload ledger's entry for its piece on the TV. */
export interface ItemOnTv extends UploadedFile {
  item: SyncItem
}

/**
 * Reads the collection, the TV's list, and what Orvella has sent to the TV. Also removes entries from the upload ledger
 * if their pieces may have been deleted when the last sync was interrupted.
 */
export async function readSyncSituation(
  host: Host,
  { remoteImages, orientationMode }: CollectionSyncRequest,
  { tv, ids: { collectionId, tvKey } }: RunningSync,
): Promise<SyncSituation> {
  const orientation = tv.orientation ?? orientationMode ?? 'landscape'
  const wanted = await loadSyncItems(host, { collectionId, remoteImages })
  const fitting = await withUnfittingFilesMarked(host, wanted, orientation)
  // If the list can't be read, this throws and ends the sync. An empty list would wrongly mean that the TV has none of
  // the pictures.
  const expectsArt = Object.keys(await host.uploadLedger.getEntries(tv)).length > 0
  const artList = await host.tvConnections.to(tv).art.getArtListOrThrow({ forceRefresh: true, expectsArt })
  const listed = new Map(artList.filter(isMyPhotosArtItem).map((item) => [item.content_id, item]))
  const lastSync = await host.library.getTvSyncStatus(collectionId, tvKey)
  // If the last sync was interrupted while it deleted pieces, the TV may have given their ids to photos from a phone.
  // So the upload ledger forgets these ids.
  await host.uploadLedger.removeByContentIds(tv, lastSync?.toClear?.uncertain ?? [])
  await addPiecesOfOtherComputers(host, { tv, collectionId, orientation }, fitting, listed)
  const uploads = await host.uploadLedger.getEntries(tv)
  const recognised = await withHashesOfSentFiles(host.sentArt, tvKey, fitting, uploads)
  const items = await withVersionsForOrientation(host, recognised, uploads, orientation)
  return { collectionId, orientation, items, listed, uploads, lastSync }
}

/**
 * Finds the pictures of the collection that the TV already has. They are recognised by their file's hash, or by an id
 * from an earlier sync.
 */
export function findItemsOnTv({ collectionId, items, listed, uploads }: SyncSituation): ItemOnTv[] {
  const held = Object.entries(uploads)
    .filter(([, entry]) => isStillListed(listed, entry))
    .sort(([, one], [, other]) => (one.uploadedAt < other.uploadedAt ? -1 : 1))
  const hashes = new Map(
    held.flatMap(([hash, entry]) => syncItemIdsIn(entry, collectionId).map((id) => [id, hash])),
  )
  const byHash = new Map(held)
  return items.flatMap((item) => {
    const names = [item.syncItemId, ...(item.kind === 'file' ? item.supersedesSyncItemIds : [])]
    const known = item.kind === 'file' ? [item.fileHash] : []
    const hash = [...known, ...names.map((name) => hashes.get(name))].find((one) => one && byHash.has(one))
    return hash ? [{ item, hash, entry: byHash.get(hash)! }] : []
  })
}
