import type {
  CancelledSync,
  ClearScope,
  CollectionSyncProgress,
  CollectionSyncRequest,
  SyncStatusItem,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import type { Host } from '../../host'
import { isMyPhotosArtItem, uniqueContentIds } from '../../tv/art/artItems'
import { versionsOf } from '../../tv/art/samePiece'
import { getTvDisplayName } from '../../tv/identity'
import { isListed } from '../heldPictures'
import type { DedupEntry } from '../tvUploadDeduplicationService'
import { isRetryableUploadError } from '../pictureUploads'
import {
  artworkOf,
  createSyncStatusItem,
  isOwned,
  resolveSyncItemsFromCollection,
  type SyncItem,
} from './collectionSyncItems'
import { PreparedPictures, type PreparedPicture } from './preparedPictures'
import { withOrientation } from './syncOrientation'
import { tvKeyOf } from '../../../shared/tvKeys'

export const stoppedText = 'Sync was stopped. Resume to continue uploading the remaining images.'
const notConnected = 'Connect to a TV before syncing a collection'

/** Thrown to end a sync that was stopped, lost its connection or is no longer needed. */
class Ended extends Error {
  constructor(
    readonly state: 'interrupted' | 'cancelled',
    readonly reason: string | null = null,
  ) {
    super(reason ?? 'The sync was cancelled')
  }
}

const images = (count: number) => (count === 1 ? '1 image' : `${count} images`)

const clearScopeOf = ({ resume, clearExisting, clearScope }: CollectionSyncRequest): ClearScope => {
  if (resume) return 'none'
  if (clearScope === 'collection' || clearScope === 'all') return clearScope
  return clearExisting ? 'all' : 'none'
}

/**
 * Sends a collection to the requested TV, which `reach` connects first. Resolves with the status, even if some pictures
 * have failed. The user can stop a sync and resume it later.
 */
export async function applyCollectionToConnectedTv(
  host: Host,
  request: CollectionSyncRequest,
  reach: (tv: TvRecord) => Promise<void>,
): Promise<TvSyncStatus | CancelledSync> {
  const { selectedTVs } = host.settings.current().tv
  const tv = selectedTVs.find((saved) => tvKeyOf(saved) === request.tvKey)
  if (!tv) throw new Error(notConnected)
  const run = new CollectionSync(host, tv, request)
  const giveBack = host.collectionSyncRuns.start({ ...run.target, startedAt: new Date().toISOString() })
  try {
    await reach(tv)
    return await run.run()
  } finally {
    giveBack()
  }
}

class CollectionSync {
  readonly target
  private readonly scope: ClearScope
  private readonly counts = { uploadedCount: 0, skippedDuplicateCount: 0, failedCount: 0 }
  private readonly errors = new Set<string>()
  private deletedCount = 0
  private totalItems = 0
  private uploadTotalItems = 0
  private processed = 0
  private isStored = false

  constructor(
    private readonly host: Host,
    private readonly tv: TvRecord,
    private readonly request: CollectionSyncRequest,
  ) {
    const tvKey = tvKeyOf(tv)!
    this.target = { collectionId: request.collectionId ?? '', tvKey, tvName: getTvDisplayName(tv) }
    this.scope = clearScopeOf(request)
  }

  async run(): Promise<TvSyncStatus | CancelledSync> {
    this.tell({ phase: 'prepare' })
    try {
      return await this.send()
    } catch (error) {
      if (error instanceof Ended) return await this.end(error)
      return await this.fail(error)
    }
  }

  private async send(): Promise<TvSyncStatus> {
    const { host, scope, request, tv } = this
    const orientationMode = tv.orientation ?? request.orientationMode ?? 'landscape'
    const items = await withOrientation(
      host,
      await resolveCollectionSyncItems(host, request),
      orientationMode,
    )
    this.totalItems = this.uploadTotalItems = items.length
    if (this.isStopped()) throw new Ended('cancelled')

    // If the list can't be read, this throws and ends the sync. An empty list would wrongly mean that the TV has none
    // of the pictures.
    const artList = await host.tvConnections.to(tv).getArtList({ forceRefresh: true, throwOnError: true })
    const listed = new Map(artList.filter(isMyPhotosArtItem).map((item) => [item.content_id, item]))
    const earlier = await this.readEarlier(items)
    const ledger = await host.ledger.getEntries(tv)
    const skipped = scope === 'none' ? await this.skipWhatIsThere(items, listed, ledger) : []
    const uploads = items.filter(
      ({ syncItemId }) => !skipped.some((record) => record.syncItemId === syncItemId),
    )
    this.uploadTotalItems = uploads.length
    this.counts.skippedDuplicateCount = skipped.length

    const known = new Set(items.map(({ syncItemId }) => syncItemId))
    await host.library.updateTvSyncStatus(
      this.target.collectionId,
      this.target.tvKey,
      {
        state: 'syncing',
        tvName: this.target.tvName,
        clearScope: scope,
        orientationMode,
        startedAt: new Date().toISOString(),
        finishedAt: null,
        lastError: null,
        totalItems: this.totalItems,
        uploadTotalItems: this.uploadTotalItems,
        ...this.counts,
        deletedCount: 0,
        items: Object.fromEntries(skipped.map((record) => [record.syncItemId, record])),
      },
      request.resume
        ? { pruneItemIds: Object.keys(earlier).filter((id) => !known.has(id)) }
        : { replaceItems: true },
    )
    this.isStored = true

    const toClear = scope === 'none' ? [] : this.piecesToClear(items, Object.values(earlier), listed, ledger)
    await this.uploadAll(uploads, new PreparedPictures(host, uploads, orientationMode), toClear)
    const state = this.counts.failedCount > 0 ? 'failed' : 'completed'
    return this.finish(state, state === 'failed' ? this.failureText() : null)
  }

  /** Adds to each item its result in the last sync. The item may have had another id at that time. */
  private async readEarlier(items: readonly SyncItem[]): Promise<Record<string, SyncStatusItem>> {
    const { collectionId, tvKey } = this.target
    const earlier = (await this.host.library.getTvSyncStatus(collectionId, tvKey))?.items ?? {}
    for (const item of items) {
      const names = [item.syncItemId, ...(item.sourceKind === 'local' ? item.supersedesSyncItemIds : [])]
      item.previousRecord = names.map((name) => earlier[name]).find(Boolean) ?? null
      // The hash of a catalogue picture is known only after its download. If the last sync has stored the hash, the TV
      // can be checked for the picture without downloading it again.
      item.fileHash ||= item.previousRecord?.imageHash ?? null
    }
    return earlier
  }

  private async skipWhatIsThere(
    items: readonly SyncItem[],
    listed: ReadonlyMap<string, TvArtItem>,
    ledger: Readonly<Record<string, DedupEntry>>,
  ): Promise<SyncStatusItem[]> {
    const present = items.flatMap((item) => {
      const { previousRecord, fileHash } = item
      const entry = fileHash ? ledger[fileHash] : undefined
      const sent = [
        entry,
        previousRecord && { ...previousRecord, uploadedAt: previousRecord.uploadedAt ?? '' },
      ].find((one) => one?.contentId && isListed(listed, one))
      if (!sent) return []
      const { contentId, categoryId, version } = sent
      const uploadedAt = sent.uploadedAt || new Date().toISOString()
      const record = createSyncStatusItem(item, {
        status: 'skipped_duplicate',
        contentId,
        categoryId,
        uploadedAt,
        ...(version && { version }),
        imageHash: sent === entry ? fileHash : previousRecord?.imageHash,
        ownedUpload: isOwned(previousRecord),
      })
      const piece = { contentId, categoryId, version, lastSentAt: uploadedAt }
      return [{ record, artwork: artworkOf(item), piece }]
    })
    if (present.length === 0) return []
    try {
      await this.host.tracking.recordAllPresent(present, this.tv)
    } catch (error) {
      console.warn('[CollectionSync] Failed to record preserved artwork:', error)
    }
    this.host.trackedArt.scheduleTvTrackingChangeBroadcast()
    return present.map(({ record }) => record)
  }

  private piecesToClear(
    items: readonly SyncItem[],
    earlier: readonly SyncStatusItem[],
    listed: ReadonlyMap<string, TvArtItem>,
    ledger: Readonly<Record<string, DedupEntry>>,
  ): TvArtItem[] {
    if (this.scope === 'all') return [...listed.values()]
    const sent = [
      ...items.flatMap(({ fileHash }) => (fileHash && ledger[fileHash]) || []),
      ...earlier.filter(isOwned).map((record) => ({ ...record, uploadedAt: record.uploadedAt ?? '' })),
    ]
    const own = sent.filter((entry) => isListed(listed, entry)).map(({ contentId }) => contentId)
    return uniqueContentIds(own).map((contentId) => listed.get(contentId)!)
  }

  private async uploadAll(
    uploads: readonly SyncItem[],
    pictures: PreparedPictures,
    toClear: readonly TvArtItem[],
  ): Promise<void> {
    let isCleared = this.scope === 'none'
    try {
      for (const [index, item] of uploads.entries()) {
        const told = {
          phase: 'upload',
          currentItem: this.processed + 1,
          itemId: item.itemId,
          ...this.counts,
        } as const
        if (isCleared) this.tell(told)
        const prepared = await pictures.take(index)
        if (this.isStopped()) {
          if (prepared.ok) await pictures.done(prepared.picture)
          throw new Ended('interrupted', isCleared ? stoppedText : this.stoppedEarlyText())
        }
        if (!prepared.ok) {
          await this.noteFailure(item, prepared.error)
          continue
        }
        try {
          // Old pieces are deleted only after the first new picture is ready, so that the TV isn't left empty if none
          // can be made.
          if (!isCleared) {
            await this.clear(toClear)
            isCleared = true
            this.tell(told)
          }
          pictures.prepareNext(index + 1)
          await this.upload(item, prepared.picture)
        } finally {
          await pictures.done(prepared.picture)
        }
        if (this.isStopped()) throw new Ended('interrupted', stoppedText)
      }
    } finally {
      await pictures.discard()
    }
  }

  private async clear(pieces: readonly TvArtItem[]): Promise<void> {
    const { tvName } = this.target
    const totalDeleteCount = pieces.length
    await this.host.tvConnections.reach(this.tv).catch(() => {
      throw this.lostConnection()
    })
    this.tell({ phase: 'delete', deletedCount: 0, totalDeleteCount })
    if (totalDeleteCount > 0) {
      const ids = pieces.map(({ content_id }) => content_id)
      const connection = this.host.tvConnections.to(this.tv)
      const { deleted, failed } = await this.host.piecesOnTv.delete(connection, ids, versionsOf(pieces))
      this.deletedCount = deleted.length
      this.tell({ phase: 'delete', deletedCount: this.deletedCount, totalDeleteCount })
      if (failed.length > 0) {
        throw new Error(
          `Couldn't remove ${images(failed.length)} from ${tvName}. The TV didn't confirm the delete. Try again once the TV is responsive.`,
        )
      }
    }
    await this.store({ deletedCount: this.deletedCount })
    if (this.isStopped()) throw new Ended('interrupted', this.stoppedEarlyText())
  }

  private stoppedEarlyText(): string {
    return this.deletedCount > 0
      ? `Sync was stopped after removing ${images(this.deletedCount)} from ${this.target.tvName}. Nothing has been uploaded yet. Resume to upload this collection.`
      : 'Sync was stopped before any uploads. Resume to upload this collection.'
  }

  private async upload(item: SyncItem, { path }: PreparedPicture): Promise<void> {
    const { counts } = this
    try {
      const result = await this.host.uploads.uploadImagePathToTvWithRetry(path, this.tv, artworkOf(item), {
        shouldAbort: () => this.isStopped(),
      })
      const { skippedDuplicate, version } = result
      if (skippedDuplicate) counts.skippedDuplicateCount += 1
      else counts.uploadedCount += 1
      await this.noteItem(
        createSyncStatusItem(item, {
          status: skippedDuplicate ? 'skipped_duplicate' : 'uploaded',
          contentId: result.content_id || null,
          categoryId: result.category_id || null,
          imageHash: result.image_hash,
          uploadedAt: new Date().toISOString(),
          ...(version && { version }),
          ownedUpload: !skippedDuplicate || Boolean(item.previousRecord?.ownedUpload),
        }),
      )
    } catch (error) {
      if (error instanceof Ended) throw error
      if (this.isStopped()) throw new Ended('interrupted', stoppedText)
      if (isRetryableUploadError(error) && !this.host.tvConnections.isConnected(this.tv)) {
        throw this.lostConnection()
      }
      await this.noteFailure(item, error)
    }
  }

  private lostConnection(): Ended {
    const { counts, target } = this
    const left = this.uploadTotalItems - this.processed
    return new Ended(
      'interrupted',
      `Lost the connection to ${target.tvName}. ${counts.uploadedCount} uploaded so far. Reconnect and resume to upload the remaining ${images(left)}.`,
    )
  }

  private async noteFailure(item: SyncItem, error: unknown): Promise<void> {
    if (await this.hasLeft(item)) {
      this.totalItems -= 1
      this.uploadTotalItems -= 1
      await this.store({ totalItems: this.totalItems, uploadTotalItems: this.uploadTotalItems })
      return
    }
    const text = messageOf(error)
    this.counts.failedCount += 1
    this.errors.add(text)
    await this.noteItem(createSyncStatusItem(item, { status: 'failed', error: text }))
  }

  /**
   * True if one of the user's own photos was removed from the collection during the sync. Always false for catalogue
   * pictures.
   */
  private async hasLeft(item: SyncItem): Promise<boolean> {
    if (item.sourceKind === 'remote') return false
    const files = await this.host.library.getLocalArtifacts(this.target.collectionId)
    return !files.some(({ assetId }) => assetId === item.assetId)
  }

  private async noteItem(record: SyncStatusItem): Promise<void> {
    this.processed += 1
    await this.store({ ...this.counts, items: { [record.syncItemId]: record } })
  }

  /** Updates the stored status. Ends the sync if the collection was deleted, because that has deleted the status too. */
  private async store(patch: Partial<TvSyncStatus>): Promise<TvSyncStatus> {
    const { host, target } = this
    const status = await host.library.continueTvSyncStatus(target.collectionId, target.tvKey, patch)
    if (!status) {
      this.isStored = false
      throw new Ended('cancelled')
    }
    return status
  }

  private failureText(): string {
    return [...this.errors].filter(Boolean).slice(0, 3).join('; ') || 'Some files failed to upload'
  }

  private async finish(state: 'completed' | 'failed' | 'interrupted', lastError: string | null) {
    const { counts, deletedCount, processed } = this
    const result = { state, lastError, ...counts, deletedCount }
    const status = await this.store({ ...result, finishedAt: new Date().toISOString() })
    const currentItem = state === 'interrupted' ? processed : this.uploadTotalItems
    this.tell({ phase: 'complete', currentItem, ...result })
    return status
  }

  private async end({ state, reason }: Ended): Promise<TvSyncStatus | CancelledSync> {
    if (state === 'interrupted' && this.isStored) {
      try {
        return await this.finish('interrupted', reason)
      } catch (error) {
        if (!(error instanceof Ended)) throw error
      }
    }
    this.tell({ phase: 'complete', state: 'cancelled', lastError: null })
    return { state: 'cancelled', ...this.target }
  }

  private async fail(error: unknown): Promise<never> {
    const lastError = messageOf(error)
    console.error('[CollectionSync] Sync failed:', lastError)
    const result = { lastError, ...this.counts, deletedCount: this.deletedCount }
    if (this.isStored) {
      await this.store({ state: 'failed', ...result, finishedAt: new Date().toISOString() }).catch((reason) =>
        console.error('[CollectionSync] Could not store the failure:', reason),
      )
    }
    this.tell({ phase: 'complete', currentItem: 0, state: this.isStored ? 'failed' : 'aborted', ...result })
    throw error
  }

  private isStopped(): boolean {
    const { collectionId, tvKey } = this.target
    return this.host.collectionSyncRuns.isCollectionSyncCancelRequested(collectionId, tvKey)
  }

  private tell(
    progress: Omit<
      CollectionSyncProgress,
      'collectionId' | 'tvKey' | 'tvName' | 'totalItems' | 'uploadTotalItems'
    >,
  ): void {
    const { target, totalItems, uploadTotalItems } = this
    this.host.pushes.broadcastCollectionEvent('collections.onTvSyncProgress', {
      ...target,
      totalItems,
      uploadTotalItems,
      ...progress,
    })
  }
}

/** Returns the pictures of a collection that the TV should get. Throws while the collection is being converted. */
export async function resolveCollectionSyncItems(
  { library }: Pick<Host, 'library'>,
  { collectionId = '', remoteImages }: Pick<CollectionSyncRequest, 'collectionId' | 'remoteImages'>,
): Promise<SyncItem[]> {
  const { conversionStatus } = await library.getCollectionState(collectionId)
  if (conversionStatus === 'converting') {
    throw new Error('Wait for collection conversion to finish before syncing')
  }
  const { artifacts, missing } = await library.ensureArtifactsExist(collectionId)
  return resolveSyncItemsFromCollection({ artifacts, missing, remoteImages })
}
