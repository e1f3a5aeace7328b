import type {
  CancelledSync,
  CollectionSyncRequest,
  SyncStatusItem,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import type { TvRecord } from '../../../shared/bridge/tv'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'
import { wasSentOnItsOwn } from '../purposes'
import { importOldSyncedPieces } from './importOldSyncedPieces'
import { OldPieces } from './oldPieces'
import { PreparedPictures } from './preparedPictures'
import { RunningSync, SyncEnded } from './runningSync'
import { artworkOf, createSyncStatusItem } from './syncItems'
import { planSync } from './syncPlan'
import { SyncProgress } from './syncProgress'
import { readSyncSituation, type ItemOnTv } from './syncSituation'
import { SyncUploads } from './syncUploads'

const notConnected = 'Connect to a TV before syncing a collection'

/**
 * Connects a TV with `connect`, sends a collection to it, and deletes old pieces as the request says. If somebody
 * switches the TV off meanwhile, it stays off. Resolves with the sync's status, even if some pictures couldn't be sent.
 * The user can stop a sync and resume it later.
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
  const endRun = host.activeCollectionSync.registerActiveRun(ids)
  try {
    await connect(tv, connecting.signal).catch((error: unknown) => {
      if (!connecting.signal.aborted) throw error
    })
    return await runAndStoreResult(host, request, new RunningSync(host, ids, tv))
  } finally {
    endRun()
  }
}

async function runAndStoreResult(
  host: Host,
  request: CollectionSyncRequest,
  sync: RunningSync,
): Promise<TvSyncStatus | CancelledSync> {
  const progress = new SyncProgress(host, sync.ids)
  progress.tellWindow('prepare')
  try {
    await sendMissingAndDeleteOldPieces(host, request, sync, progress)
    return await progress.end()
  } catch (error) {
    if (error instanceof SyncEnded) return await progress.endEarly(error.reason)
    await progress.endWithError(error)
    throw error
  }
}

/** Sends the pictures that the TV lacks, and deletes old pieces as the user has agreed. */
async function sendMissingAndDeleteOldPieces(
  host: Host,
  request: CollectionSyncRequest,
  sync: RunningSync,
  progress: SyncProgress,
): Promise<void> {
  sync.throwIfStopped()
  await importOldSyncedPieces(host)
  const situation = await readSyncSituation(host, request, sync)
  const { items, lastSync, orientation } = situation
  progress.counts.totalItems = progress.counts.uploadTotalItems = items.length
  sync.throwIfStopped()

  const plan = await planSync(host, sync, request, situation)
  const { present, missing, clearScope, toClear, released } = plan
  // Removes this collection from the upload ledger's entries of pictures that it no longer contains. Otherwise, a
  // picture that was removed from two collections would never be deleted, because each sync would keep it for the other
  // collection.
  const releasedHashes = released.map(({ hash }) => hash)
  await host.uploadLedger.removeCollectionFromEntries(sync.tv, sync.ids.collectionId, releasedHashes)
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
  const oldPieces = new OldPieces(host, sync, progress, plan)
  const pictures = new PreparedPictures(host, missing, orientation, sync.ids)
  await new SyncUploads(host, sync, progress, oldPieces).sendAllAndDeleteOldPieces(missing, pictures)
  // If a picture has failed, the remaining old pieces stay until the user resumes the sync.
  if (progress.counts.failedCount === 0) await oldPieces.deleteRemaining()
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
  await uploadLedger.addPurposesOfSkippedPictures(tv, sent)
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
