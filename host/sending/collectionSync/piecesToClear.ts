import type { ClearScope, CollectionSyncRequest, PiecesToClear } from '../../../shared/bridge/library'
import type { TvArtItem } from '../../../shared/bridge/tv'
import { requestedDeletionScopeOf } from '../../../shared/automations/clearingTvs'
import { isSamePiece, pieceIdentityOf } from '../../../shared/samePiece'
import type { Host } from '../../host'
import { isStillListed } from '../isStillListed'
import { syncItemIdsIn, wasSentOnItsOwn } from '../purposes'
import type { LedgerEntry } from '../uploadLedger'
import type { RunningSync } from './runningSync'
import type { ItemOnTv, SyncSituation, UploadedFile } from './syncSituation'

/** The dates that the TV lists for pieces, by the pieces' content ids. Null for a piece without a date. */
type Pieces = PiecesToClear['pieces']

/** Which old pieces this sync deletes. A resumed sync only deletes what the user had agreed to before. */
export const deletionScopeOfSync = (
  request: CollectionSyncRequest,
  { lastSync }: SyncSituation,
): ClearScope =>
  request.resume ? (lastSync?.toClear && lastSync.clearScope) || 'none' : requestedDeletionScopeOf(request)

/**
 * Finds the pieces that a sync deletes from the TV, as the user has agreed. For a resumed sync, these are the pieces
 * that it hadn't deleted yet. `toClear` is null if the sync deletes nothing. `released` are pictures that were removed
 * from the collection, but stay on the TV, because something else needs them.
 */
export async function planPiecesToClear(
  host: Pick<Host, 'library' | 'sentFilesOfComputers'>,
  sync: RunningSync,
  request: CollectionSyncRequest,
  situation: SyncSituation,
  onTv: readonly ItemOnTv[],
): Promise<{ toClear: PiecesToClear | null; released: readonly UploadedFile[] }> {
  const { listed, lastSync } = situation
  const clearScope = deletionScopeOfSync(request, situation)
  const confirmedAt = new Date().toISOString()
  if (clearScope === 'none') return { toClear: null, released: [] }
  const left = request.resume ? lastSync?.toClear : null
  if (clearScope === 'all' && !left) {
    return { toClear: { confirmedAt, pieces: datesOf([...listed.keys()], listed) }, released: [] }
  }

  const current = datesOf(contentIdsOf(onTv), listed)
  const removed = splitRemoved(situation, onTv, await allCollectionsSyncedToTv(host, sync))
  const { toDelete, toKeep } = await keepPiecesOfOtherComputers(host, sync, removed)
  const unneeded = datesOf(contentIdsOf(toDelete), listed)
  if (!left) return { toClear: { confirmedAt, pieces: { ...current, ...unneeded } }, released: toKeep }
  // `left` contains the pieces that the interrupted sync still had to delete. Some of them show pictures that were
  // removed from the collection, but that another collection may need now. Of these, only those in `unneeded` are
  // deleted, unless the user wanted to delete everything.
  const waiting = Object.entries(piecesStillToClear(left, situation)).filter(
    ([id]) => clearScope === 'all' || Object.hasOwn(current, id),
  )
  const isConfirmedAgain = request.clearScope && request.clearScope !== 'none'
  const toClear = {
    confirmedAt: isConfirmedAgain ? confirmedAt : left.confirmedAt,
    pieces: { ...Object.fromEntries(waiting), ...unneeded },
  }
  return { toClear, released: toKeep }
}

export const isToClear = (toClear: PiecesToClear | null, { contentId }: LedgerEntry): boolean =>
  contentId !== null && Object.hasOwn(toClear?.pieces ?? {}, contentId)

/**
 * Finds the pictures on the TV that were removed from the collection. `toKeep` lists those that were also sent on their
 * own or for one of `otherCollections`. `toDelete` lists all others.
 */
function splitRemoved(
  { collectionId, listed, uploads }: SyncSituation,
  current: readonly ItemOnTv[],
  otherCollections: ReadonlySet<string>,
): { toKeep: UploadedFile[]; toDelete: UploadedFile[] } {
  const currentIds = new Set(contentIdsOf(current))
  const removed = Object.entries(uploads)
    .map(([hash, entry]) => ({ hash, entry }))
    .filter(
      ({ entry }) =>
        isStillListed(listed, entry) &&
        !currentIds.has(entry.contentId!) &&
        syncItemIdsIn(entry, collectionId).length > 0,
    )
  const mustStay = ({ entry }: UploadedFile) => hasOtherPurpose(entry, collectionId, otherCollections)
  return { toKeep: removed.filter(mustStay), toDelete: removed.filter((one) => !mustStay(one)) }
}

/** Moves pieces from `toDelete` to `toKeep` that other computers with the same library need for something else. */
async function keepPiecesOfOtherComputers(
  { sentFilesOfComputers }: Pick<Host, 'sentFilesOfComputers'>,
  { ids: { tvKey, collectionId } }: RunningSync,
  { toDelete, toKeep }: ReturnType<typeof splitRemoved>,
): Promise<ReturnType<typeof splitRemoved>> {
  // Each access to a NAS can take seconds.
  if (toDelete.length === 0) return { toDelete, toKeep }
  const sentByOthers = await sentFilesOfComputers.readOfOthers(tvKey).catch(() => [])
  const isNeeded = ({ hash, entry }: UploadedFile) =>
    sentByOthers.some(({ [hash]: other }) => {
      const collections = new Set(Object.keys(other?.collections ?? {}))
      return other && isSamePiece(other, entry) && hasOtherPurpose(other, collectionId, collections)
    })
  return {
    toDelete: toDelete.filter((file) => !isNeeded(file)),
    toKeep: [...toKeep, ...toDelete.filter(isNeeded)],
  }
}

/** True if a picture was also sent on its own or for one of `otherCollections`. */
export const hasOtherPurpose = (
  entry: LedgerEntry,
  collectionId: string,
  otherCollections: ReadonlySet<string>,
): boolean =>
  wasSentOnItsOwn(entry) ||
  Object.keys(entry.collections ?? {}).some((id) => id !== collectionId && otherCollections.has(id))

/**
 * The ids of all collections that were synced to this TV, including the one that is being synced. Deleted collections
 * are left out, because their statuses are deleted with them.
 */
export async function allCollectionsSyncedToTv(
  { library }: Pick<Host, 'library'>,
  { ids }: RunningSync,
): Promise<Set<string>> {
  const syncs = await library.listTvSyncStatuses()
  return new Set(syncs.flatMap(({ tvKey, collectionId }) => (tvKey === ids.tvKey ? collectionId : [])))
}

/**
 * The pieces that a resumed sync still has to delete. Leaves out those that are no longer on the TV, and those that may
 * have been deleted, because the TV may have given their ids to other pictures. Also leaves out those that were sent or
 * synced again since the user confirmed the deletion.
 */
function piecesStillToClear(
  { confirmedAt, pieces, uncertain = [] }: PiecesToClear,
  { listed, uploads }: SyncSituation,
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

const contentIdsOf = (files: readonly UploadedFile[]): string[] => files.map(({ entry }) => entry.contentId!)

const datesOf = (contentIds: readonly string[], listed: ReadonlyMap<string, TvArtItem>): Pieces =>
  Object.fromEntries(contentIds.map((id) => [id, listed.get(id)!.image_date || null]))
