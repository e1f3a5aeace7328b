import type { TvArtItem } from '../../../shared/bridge/tv'
import type { PiecesToClear, TvSyncStatus } from '../../../shared/bridge/library'
import { isSamePiece, pieceIdentityOf } from '../../../shared/samePiece'
import { isStillListed } from '../duplicateFinder'
import { wasSentOnItsOwn } from '../purposes'
import type { LedgerEntry, TvUploads } from '../uploadLedger'
import type { SyncItem } from './syncItems'

/** The state of a collection and a TV when a sync starts. */
export interface SyncSituation {
  collectionId: string
  items: readonly SyncItem[]
  /** The pieces in the TV's "My Photos", by their content ids. */
  listed: ReadonlyMap<string, TvArtItem>
  /** The upload ledger's entries for this TV. */
  uploads: TvUploads
  /** The status of the last sync of this collection to this TV. */
  lastSync: TvSyncStatus | null
}

interface UploadedFile {
  hash: string
  entry: LedgerEntry
}

/** A picture of the collection, with the upload ledger's entry for its piece on the TV. */
export interface ItemOnTv extends UploadedFile {
  item: SyncItem
}

type Pieces = PiecesToClear['pieces']

/**
 * Finds the pictures of the collection that the TV already has. They are recognised by their file's hash, or by an id
 * from an earlier sync.
 */
export function findItemsOnTv({ collectionId, items, listed, uploads }: SyncSituation): ItemOnTv[] {
  const held = Object.entries(uploads)
    .filter(([, entry]) => isStillListed(listed, entry))
    .sort(([, one], [, other]) => (one.uploadedAt < other.uploadedAt ? -1 : 1))
  const hashes = new Map(held.flatMap(([hash, entry]) => idsIn(entry, collectionId).map((id) => [id, hash])))
  const byHash = new Map(held)
  return items.flatMap((item) => {
    const names = [item.syncItemId, ...(item.kind === 'file' ? item.supersedesSyncItemIds : [])]
    const known = item.kind === 'file' ? [item.fileHash] : []
    const hash = [...known, ...names.map((name) => hashes.get(name))].find((one) => one && byHash.has(one))
    return hash ? [{ item, hash, entry: byHash.get(hash)! }] : []
  })
}

/**
 * Finds the pictures on the TV that were removed from the collection. `toKeep` lists those that were also sent on their
 * own or for one of `otherCollections`. `toDelete` lists all others.
 */
export function splitRemovedIntoKeepAndDelete(
  { collectionId, listed, uploads }: SyncSituation,
  current: readonly ItemOnTv[],
  otherCollections: ReadonlySet<string>,
): { toKeep: UploadedFile[]; toDelete: UploadedFile[] } {
  const currentIds = new Set(current.map(({ entry }) => entry.contentId))
  const left = Object.entries(uploads)
    .map(([hash, entry]) => ({ hash, entry }))
    .filter(
      ({ entry }) =>
        isStillListed(listed, entry) &&
        !currentIds.has(entry.contentId) &&
        idsIn(entry, collectionId).length > 0,
    )
  const mustStay = ({ entry }: UploadedFile) => hasOtherPurpose(entry, collectionId, otherCollections)
  return { toKeep: left.filter(mustStay), toDelete: left.filter((one) => !mustStay(one)) }
}

/** True if a picture was also sent on its own or for one of `otherCollections`. */
export const hasOtherPurpose = (
  entry: LedgerEntry,
  collectionId: string,
  otherCollections: ReadonlySet<string>,
): boolean =>
  wasSentOnItsOwn(entry) ||
  Object.keys(entry.collections ?? {}).some((id) => id !== collectionId && otherCollections.has(id))

/** Returns the dates that the TV lists for the pieces of these files. The keys are the pieces' content ids. */
export const datesOfPieces = (
  files: readonly UploadedFile[],
  listed: ReadonlyMap<string, TvArtItem>,
): Pieces =>
  Object.fromEntries(
    files.map(({ entry: { contentId } }) => [contentId!, dateOf(listed.get(contentId!)!)] as const),
  )

export const datesOfAllPieces = (listed: ReadonlyMap<string, TvArtItem>): Pieces =>
  Object.fromEntries([...listed].map(([id, item]) => [id, dateOf(item)]))

/**
 * The pieces that a resumed sync still has to delete. Leaves out those that are no longer on the TV, and those that may
 * have been deleted, because the TV may have given their ids to other pictures. Also leaves out those that were sent or
 * synced again since the user confirmed the deletion.
 */
export function datesOfPiecesStillToClear(
  { confirmedAt, pieces, uncertain = [] }: PiecesToClear,
  { listed, uploads }: Pick<SyncSituation, 'listed' | 'uploads'>,
): Pieces {
  const wanted = new Set(
    Object.values(uploads)
      .filter(({ uploadedAt, wantedAt = uploadedAt }) => wantedAt > confirmedAt)
      .map(({ contentId }) => contentId),
  )
  return Object.fromEntries(
    Object.entries(pieces).filter(([contentId, version]) => {
      const item = listed.get(contentId)
      const mayBeThere = item && !uncertain.includes(contentId) && !wanted.has(contentId)
      return mayBeThere && isSamePiece(pieceIdentityOf(item), { contentId, version })
    }),
  )
}

const idsIn = ({ collections }: LedgerEntry, collectionId: string): readonly string[] =>
  (collections && Object.hasOwn(collections, collectionId) && collections[collectionId]) || []

const dateOf = ({ image_date }: TvArtItem): string | null => image_date || null
