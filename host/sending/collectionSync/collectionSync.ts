import type {
  CancelledSync,
  CollectionSyncRequest,
  SyncStatusItem,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import type { TvRecord } from '../../../shared/bridge/tv'
import type { OrientationMode } from '../../../shared/frameMatting'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'
import { wasSentOnItsOwn } from '../purposes'
import { importOldSyncedPieces } from './importOldSyncedPieces'
import { OldPieces } from './oldPieces'
import { deletionScopeOfSync, planPiecesToClear } from './piecesToClear'
import { PreparedPictures } from './preparedPictures'
import { RunningSync, SyncEnded } from './runningSync'
import { withHashesOfSentFiles, withHashesOfTurnedVersions } from './sentFiles'
import { artworkOf, createSyncStatusItem, loadSyncItems } from './syncItems'
import { withFilesToReorientMarked, mustBeReoriented } from './syncOrientation'
import { findItemsOnTv, type ItemOnTv, type SyncSituation } from './syncPlan'
import { SyncProgress } from './syncProgress'
import { SyncUploads } from './syncUploads'

const notConnected = 'Connect to a TV before syncing a collection'
const emptyCollection = 'This collection is empty, so nothing was changed on the TV.'

/**
 * Connects a TV with `connect`, and sends a collection to it. If somebody switches the TV off meanwhile, it stays off.
 * Resolves with the sync's status, even if some pictures couldn't be sent. The user can stop a sync and resume it later.
 */
export async function syncCollectionToTv(
  host: Host,
  request: CollectionSyncRequest,
  connect: (tv: TvRecord, signal: AbortSignal) => Promise<void>,
): Promise<TvSyncStatus | CancelledSync> {
  const { selectedTVs } = host.settings.current().tv
  const tv = selectedTVs.find((saved) => tvKeyOf(saved) === request.tvKey)
  if (!tv) throw new Error(notConnected)
  const connecting = new AbortController()
  const ids = {
    collectionId: request.collectionId ?? '',
    tvKey: request.tvKey,
    tvName: tvNameOf(tv),
    startedAt: new Date().toISOString(),
    connecting,
  }
  const endRun = host.collectionSyncRuns.registerActiveRun(ids)
  try {
    await connect(tv, connecting.signal).catch((error: unknown) => {
      if (!connecting.signal.aborted) throw error
    })
    return await run(host, request, new RunningSync(host, ids, tv))
  } finally {
    endRun()
  }
}

async function run(
  host: Host,
  request: CollectionSyncRequest,
  sync: RunningSync,
): Promise<TvSyncStatus | CancelledSync> {
  const progress = new SyncProgress(host, sync.ids)
  progress.tell('prepare')
  try {
    await sendCollection(host, request, sync, progress)
    return await progress.end()
  } catch (error) {
    if (error instanceof SyncEnded) return await progress.endEarly(error.reason)
    await progress.fail(error)
    throw error
  }
}

/** Sends what is missing on the TV, and deletes old pieces as the user has agreed. */
async function sendCollection(
  host: Host,
  request: CollectionSyncRequest,
  sync: RunningSync,
  progress: SyncProgress,
): Promise<void> {
  sync.endIfStopped()
  await importOldSyncedPieces(host)
  const orientation = sync.tv.orientation ?? request.orientationMode ?? 'landscape'
  const situation = await readSituation(host, request, sync, orientation)
  const { items, listed, lastSync } = situation
  progress.counts.totalItems = progress.counts.uploadTotalItems = items.length
  sync.endIfStopped()

  const onTv = findItemsOnTv(situation)
  const clearScope = deletionScopeOfSync(request, situation)
  if (clearScope === 'all' && items.length === 0) throw new Error(emptyCollection)
  const toClear = await planPiecesToClear(host, sync, request, situation, onTv)
  const oldPieces = new OldPieces(host, sync, progress, toClear, clearScope, onTv)
  // The sizes in the TV's list show whether a piece was made for another orientation. They are ignored if the last sync
  // was complete and for the same orientation, because TVs that list wrong sizes would otherwise get the same pictures
  // again in each sync.
  const mayBeTurned = lastSync?.state !== 'completed' || lastSync.orientationMode !== orientation
  const isTurned = ({ item, entry }: ItemOnTv) =>
    mayBeTurned && mustBeReoriented(item, listed.get(entry.contentId!)!, orientation)
  const present = onTv.filter((one) => !oldPieces.oldPieceOf(one.item) && !isTurned(one))
  const isPresent = new Set(present.map(({ item }) => item))
  const missing = items.filter((item) => !isPresent.has(item))
  progress.counts.uploadTotalItems = missing.length
  progress.counts.skippedDuplicateCount = present.length

  const skipped = await notePresentPictures(host, sync, present)
  const known = new Set(items.map(({ syncItemId }) => syncItemId))
  await progress.storePlan(
    {
      clearScope,
      toClear,
      orientationMode: orientation,
      items: Object.fromEntries(skipped.map((record) => [record.syncItemId, record])),
    },
    request.resume
      ? { pruneItemIds: Object.keys(lastSync?.items ?? {}).filter((id) => !known.has(id)) }
      : { replaceItems: true },
  )
  const pictures = new PreparedPictures(host, missing, orientation, sync.ids)
  await new SyncUploads(host, sync, progress, oldPieces).sendAll(missing, pictures)
  // If a picture has failed, the remaining old pieces stay until the user resumes the sync.
  if (progress.counts.failedCount === 0) await oldPieces.finish()
}

/** Reads the collection, the TV's list, and what Orvella has sent to the TV. */
async function readSituation(
  host: Host,
  { remoteImages }: CollectionSyncRequest,
  { tv, ids: { collectionId, tvKey } }: RunningSync,
  orientation: OrientationMode,
): Promise<SyncSituation> {
  const wanted = await loadSyncItems(host, { collectionId, remoteImages })
  const fitting = await withFilesToReorientMarked(host, wanted, orientation)
  // If the list can't be read, this throws and ends the sync. An empty list would wrongly mean that the TV has none of
  // the pictures.
  const artList = await host.tvConnections.to(tv).art.getArtList({ forceRefresh: true, throwOnError: true })
  const listed = new Map(artList.filter(isMyPhotosArtItem).map((item) => [item.content_id, item]))
  const lastSync = await host.library.getTvSyncStatus(collectionId, tvKey)
  // If the last sync was interrupted while it deleted pieces, the TV may have given their ids to photos from a phone. So
  // the upload ledger forgets these ids.
  await host.uploadLedger.removeByContentIds(tv, lastSync?.toClear?.uncertain ?? [])
  const uploads = await host.uploadLedger.getEntries(tv)
  const recognised = await withHashesOfSentFiles(host.sentArt, tvKey, fitting, uploads)
  const items = await withHashesOfTurnedVersions(host, recognised, uploads)
  return { collectionId, items, listed, uploads, lastSync }
}

/** Records that the TV already has these pictures, and returns their entries for the sync's status. */
async function notePresentPictures(
  { uploadLedger, sentArt, sentArtReconciler }: Host,
  { tv, ids: { collectionId } }: RunningSync,
  present: readonly ItemOnTv[],
): Promise<SyncStatusItem[]> {
  if (present.length === 0) return []
  const sent = present.map(({ item: { syncItemId }, hash }) => ({
    hash,
    purpose: { collectionId, syncItemId },
  }))
  await uploadLedger.addPurposes(tv, sent)
  const pieces = present.map(({ item, entry: { contentId, categoryId, version, uploadedAt } }) => ({
    artwork: artworkOf(item),
    piece: { contentId, categoryId, version, lastSentAt: uploadedAt },
  }))
  try {
    await sentArt.recordAllPresent(pieces, tv)
  } catch (error) {
    console.warn('[CollectionSync] Failed to record preserved artwork:', error)
  }
  sentArtReconciler.notifyWindowSoon()
  return present.map(({ item, hash, entry }) =>
    createSyncStatusItem(item, {
      status: 'skipped_duplicate',
      contentId: entry.contentId,
      categoryId: entry.categoryId,
      uploadedAt: entry.uploadedAt,
      ...(entry.version && { version: entry.version }),
      imageHash: hash,
      ownedUpload: !wasSentOnItsOwn(entry),
    }),
  )
}
