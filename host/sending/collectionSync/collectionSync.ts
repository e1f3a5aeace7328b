import type {
  CancelledSync,
  ClearScope,
  CollectionSyncProgress,
  CollectionSyncRequest,
  PiecesToClear,
  SyncStatusItem,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import type { TvRecord } from '../../../shared/bridge/tv'
import { clearScopeOf } from '../../../shared/clearingAutomations'
import { messageOf } from '../../../shared/messageOf'
import { isSameTv, tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import { isTvError } from '../../tv/tvErrors'
import { isRetryableUploadError } from '../pictureUploads'
import { wasSentOnItsOwn } from '../purposes'
import { artworkOf, createSyncStatusItem, listSyncItems, type SyncItem } from './syncItems'
import type { CollectionSyncRun } from './collectionSyncRuns'
import { PreparedPictures, type PreparedPicture } from './preparedPictures'
import {
  datesOfAllPieces,
  findItemsOnTv,
  findPiecesRemovedFromCollection,
  datesOfPieces,
  findPiecesStillToClear,
  hasOtherPurpose,
  type ItemOnTv,
  type SyncSituation,
} from './syncPlan'
import { withHashesOfSentFiles, withHashesOfTurnedVersions } from './sentFiles'
import { mustBeReoriented, markFilesToReorient } from './syncOrientation'
import { importOldSyncedPieces } from './importOldSyncedPieces'

export const stoppedText = 'Sync was stopped. Resume to continue uploading the remaining images.'
const notConnected = 'Connect to a TV before syncing a collection'
const emptyCollection = 'This collection is empty, so nothing was changed on the TV.'

/**
 * Thrown to end a sync because the user has stopped it, the connection was lost, or the collection or the TV was
 * removed.
 */
class SyncEnded extends Error {
  constructor(
    readonly state: 'interrupted' | 'cancelled',
    readonly reason: string | null = null,
  ) {
    super(reason ?? 'The sync was cancelled')
  }
}

const images = (count: number) => (count === 1 ? '1 image' : `${count} images`)

const clearScopeOfSync = (request: CollectionSyncRequest, earlier: TvSyncStatus | null): ClearScope =>
  request.resume ? (earlier?.toClear && earlier.clearScope) || 'none' : clearScopeOf(request)

/**
 * Connects a TV with `connect`, and sends a collection to it. If somebody switches the TV off meanwhile, it stays off.
 * Resolves with the sync's status, even if some pictures couldn't be sent. The user can stop a sync and resume it later.
 */
export async function syncCollectionToTv(
  host: Host,
  request: CollectionSyncRequest,
  connect: (tv: TvRecord) => Promise<void>,
): Promise<TvSyncStatus | CancelledSync> {
  const { selectedTVs } = host.settings.current().tv
  const tv = selectedTVs.find((saved) => tvKeyOf(saved) === request.tvKey)
  if (!tv) throw new Error(notConnected)
  const target = {
    collectionId: request.collectionId ?? '',
    tvKey: request.tvKey,
    tvName: tvNameOf(tv),
    startedAt: new Date().toISOString(),
  }
  const endRun = host.collectionSyncRuns.registerActiveRun(target)
  try {
    await connect(tv)
    return await new CollectionSync(host, tv, request, target).run()
  } finally {
    endRun()
  }
}

class CollectionSync {
  private readonly counts = { uploadedCount: 0, skippedDuplicateCount: 0, failedCount: 0 }
  private readonly errors = new Set<string>()
  private deletedCount = 0
  private totalItems = 0
  private uploadTotalItems = 0
  private processed = 0
  private isStored = false
  /** The old pieces that this sync still has to delete from the TV. Null if it deletes none. */
  private toClear: PiecesToClear | null = null
  private clearScope: ClearScope = 'none'

  constructor(
    private readonly host: Host,
    /** The TV's last known record. If the TV's key has changed, the TV is found by this record. */
    private record: TvRecord,
    private readonly request: CollectionSyncRequest,
    /** The collection and the TV of this sync. `CollectionSyncRuns` updates their ids if they change. */
    private readonly target: CollectionSyncRun & { tvName: string },
  ) {}

  async run(): Promise<TvSyncStatus | CancelledSync> {
    this.tell({ phase: 'prepare' })
    try {
      return await this.send()
    } catch (error) {
      if (error instanceof SyncEnded) return await this.end(error)
      return await this.fail(error)
    }
  }

  private async send(): Promise<TvSyncStatus> {
    const { host, request } = this
    await importOldSyncedPieces(host)
    const { collectionId, tvKey, tvName } = this.target
    const { remoteImages } = request
    const { tv } = this
    const orientationMode = tv.orientation ?? request.orientationMode ?? 'landscape'
    const wanted = await markFilesToReorient(
      host,
      await loadSyncItems(host, { collectionId, remoteImages }),
      orientationMode,
    )
    this.totalItems = this.uploadTotalItems = wanted.length
    if (this.isStopped()) throw new SyncEnded('cancelled')

    // If the list can't be read, this throws and ends the sync. An empty list would wrongly mean that the TV has none
    // of the pictures.
    const artList = await host.tvConnections.to(tv).art.getArtList({ forceRefresh: true, throwOnError: true })
    const listed = new Map(artList.filter(isMyPhotosArtItem).map((item) => [item.content_id, item]))
    const earlier = await host.library.getTvSyncStatus(collectionId, tvKey)
    // If the last sync was interrupted while it deleted pieces, the TV may have given their ids to photos from a phone.
    // So the upload ledger forgets these ids.
    await host.uploadLedger.removeByContentIds(tv, earlier?.toClear?.uncertain ?? [])
    const sent = await host.uploadLedger.getEntries(tv)
    const recognised = await withHashesOfSentFiles(host.sentArt, tvKey, wanted, sent)
    const items = await withHashesOfTurnedVersions(host, recognised, sent)
    const situation = { collectionId, items, listed, uploads: sent }
    const onTv = findItemsOnTv(situation)
    const clearScope = (this.clearScope = clearScopeOfSync(request, earlier))
    if (clearScope === 'all' && items.length === 0) throw new Error(emptyCollection)
    this.toClear = await this.findPiecesToClear(clearScope, situation, onTv, earlier)
    const hasOldCopy = ({ entry }: ItemOnTv) => Object.hasOwn(this.toClear?.pieces ?? {}, entry.contentId!)
    const oldCopies = new Map(onTv.filter(hasOldCopy).map((one) => [one.item, one]))
    // The sizes in the TV's list show whether a piece was made for another orientation. They are ignored if the last
    // sync was complete and for the same orientation, because TVs that list wrong sizes would otherwise get the same
    // pictures again in each sync.
    const mayBeTurned = earlier?.state !== 'completed' || earlier.orientationMode !== orientationMode
    const isTurned = ({ item, entry }: ItemOnTv) =>
      mayBeTurned && mustBeReoriented(item, listed.get(entry.contentId!)!, orientationMode)
    const skipped = await this.skip(onTv.filter((one) => !hasOldCopy(one) && !isTurned(one)))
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
        tvName,
        clearScope,
        orientationMode,
        startedAt: new Date().toISOString(),
        finishedAt: null,
        lastError: null,
        totalItems: this.totalItems,
        uploadTotalItems: this.uploadTotalItems,
        ...this.counts,
        deletedCount: 0,
        toClear: this.toClear,
        isDismissed: false,
        items: Object.fromEntries(skipped.map((record) => [record.syncItemId, record])),
      },
      request.resume
        ? { pruneItemIds: Object.keys(earlier?.items ?? {}).filter((id) => !known.has(id)) }
        : { replaceItems: true },
    )
    this.isStored = true

    await this.uploadAll(
      uploads,
      oldCopies,
      new PreparedPictures(host, uploads, orientationMode, this.target),
    )
    const state = this.counts.failedCount > 0 ? 'failed' : 'completed'
    return this.finish(state, state === 'failed' ? this.failureText() : null)
  }

  /** The TV's saved record. Ends the sync if the TV was removed. */
  private get tv(): TvRecord {
    const { selectedTVs } = this.host.settings.current().tv
    const saved =
      selectedTVs.find(({ deviceKey }) => deviceKey === this.target.tvKey) ??
      selectedTVs.find((one) => isSameTv(one, this.record))
    if (!saved) throw new SyncEnded('interrupted', this.removedText())
    return (this.record = saved)
  }

  private async findPiecesToClear(
    clearScope: ClearScope,
    situation: SyncSituation,
    onTv: readonly ItemOnTv[],
    earlier: TvSyncStatus | null,
  ): Promise<PiecesToClear | null> {
    const { request, target } = this
    const confirmedAt = new Date().toISOString()
    if (request.resume ? !earlier?.toClear : clearScope === 'none') return null
    if (!request.resume && clearScope === 'all')
      return { confirmedAt, pieces: datesOfAllPieces(situation.listed) }
    const { toKeep, toDelete } = findPiecesRemovedFromCollection(
      situation,
      onTv,
      await this.collectionsSyncedToTv(),
    )
    // Records that the pictures in `toKeep` no longer belong to this collection. Otherwise, a picture that was removed
    // from two collections would never be deleted, because each collection's sync would keep it for the other
    // collection.
    await this.host.uploadLedger.removeCollectionFromEntries(
      this.tv,
      target.collectionId,
      toKeep.map(({ hash }) => hash),
    )
    const removed = datesOfPieces(toDelete, situation.listed)
    const current = datesOfPieces(onTv, situation.listed)
    if (!request.resume || !earlier?.toClear) return { confirmedAt, pieces: { ...current, ...removed } }
    const isConfirmedAgain = Boolean(request.clearScope) && request.clearScope !== 'none'
    // `waiting` gets the pieces that the interrupted sync still had to delete. Unless `clearScope` is "all", pictures
    // that were removed from the collection aren't among them: `removed` has those that no other collection needs.
    const mayBeDeleted = ([id]: [string, unknown]) => clearScope === 'all' || Object.hasOwn(current, id)
    const waiting = Object.entries(findPiecesStillToClear(earlier.toClear, situation)).filter(mayBeDeleted)
    return {
      confirmedAt: isConfirmedAgain ? confirmedAt : earlier.toClear.confirmedAt,
      pieces: { ...Object.fromEntries(waiting), ...removed },
    }
  }

  private async collectionsSyncedToTv(): Promise<Set<string>> {
    const syncs = await this.host.library.listTvSyncStatuses()
    return new Set(
      syncs.flatMap(({ tvKey, collectionId }) => (tvKey === this.target.tvKey ? collectionId : [])),
    )
  }

  /** Records that the TV already has these pictures, and returns their entries for the sync's status. */
  private async skip(present: readonly ItemOnTv[]): Promise<SyncStatusItem[]> {
    if (present.length === 0) return []
    const { host, tv } = this
    const { collectionId } = this.target
    const sent = present.map(({ item: { syncItemId }, hash }) => ({
      hash,
      purpose: { collectionId, syncItemId },
    }))
    await host.uploadLedger.addPurposes(tv, sent)
    const pieces = present.map(({ item, entry: { contentId, categoryId, version, uploadedAt } }) => ({
      artwork: artworkOf(item),
      piece: { contentId, categoryId, version, lastSentAt: uploadedAt },
    }))
    try {
      await host.sentArt.recordAllPresent(pieces, tv)
    } catch (error) {
      console.warn('[CollectionSync] Failed to record preserved artwork:', error)
    }
    host.sentArtReconciler.notifyWindowSoon()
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

  private async uploadAll(
    uploads: readonly SyncItem[],
    oldCopies: ReadonlyMap<SyncItem, ItemOnTv>,
    pictures: PreparedPictures,
  ): Promise<void> {
    let isCleared = this.toClear === null
    const copiesOfRemoved: ItemOnTv[] = []
    const clear = async () => {
      const replaced = new Set(uploads.map((item) => oldCopies.get(item)?.entry.contentId))
      await this.clear(Object.keys(this.toClear!.pieces).filter((id) => !replaced.has(id)))
      isCleared = true
    }
    try {
      for (const [index, item] of uploads.entries()) {
        const told = {
          phase: 'upload',
          currentItem: this.processed + 1,
          itemId: item.itemId,
          ...this.counts,
        } as const
        if (isCleared) this.tell(told)
        const prepared = await pictures.takeOrPrepare(index)
        try {
          if (this.isStopped()) {
            throw new SyncEnded('interrupted', this.processed > 0 ? stoppedText : this.stoppedEarlyText())
          }
          // While a file is being made, the user may remove its picture from the collection. Unchanged library files
          // need no check, because they were found in the collection a moment ago.
          const mayHaveLeft = !prepared.ok || prepared.picture.isTemporary
          if (mayHaveLeft && (await this.hasLeft(item))) {
            if (oldCopies.has(item)) copiesOfRemoved.push(oldCopies.get(item)!)
            await this.countAsRemoved()
            continue
          }
          if (!prepared.ok) {
            await this.noteFailure(item, prepared.error)
            continue
          }
          // Old pieces are deleted only after the first new picture is ready. Otherwise, the TV would be left empty if
          // no new picture can be made.
          if (!isCleared) {
            await clear()
            this.tell(told)
          }
          pictures.prepareInAdvance(index + 1)
          await this.upload(item, prepared.picture, oldCopies.get(item))
        } finally {
          if (prepared.ok) await pictures.deleteIfTemporary(prepared.picture)
        }
        if (this.isStopped()) throw new SyncEnded('interrupted', stoppedText)
      }
      // If a picture has failed, the user can resume the sync, which then deletes these pieces.
      if (this.counts.failedCount === 0) {
        // Keeps the TV's art if the collection was emptied during the sync, because nothing would replace it.
        const mayClear = this.clearScope !== 'all' || this.totalItems > 0
        if (!isCleared && mayClear) await clear()
        if (copiesOfRemoved.length > 0) await this.clearCopiesOfRemoved(copiesOfRemoved)
      }
    } finally {
      await pictures.deletePreparedInAdvance()
    }
  }

  /**
   * Deletes the old pieces that no new copy replaces. `upload` deletes each of the others just before it sends the new
   * copy.
   */
  private async clear(contentIds: readonly string[]): Promise<void> {
    const totalDeleteCount = contentIds.length
    await this.reachForDeletion()
    this.tell({ phase: 'delete', deletedCount: 0, totalDeleteCount })
    if (totalDeleteCount > 0) await this.delete(contentIds)
    this.tell({ phase: 'delete', deletedCount: this.deletedCount, totalDeleteCount })
    if (this.isStopped()) throw new SyncEnded('interrupted', this.stoppedEarlyText())
  }

  /**
   * Deletes the old copies of pictures that were removed from the collection during this sync. No new copy has replaced
   * them. Copies that another collection needs are kept, unless the user wanted to delete everything.
   */
  private async clearCopiesOfRemoved(copies: readonly ItemOnTv[]): Promise<void> {
    const { pieces } = this.toClear!
    const uploads = await this.host.uploadLedger.getEntries(this.tv)
    const others = await this.collectionsSyncedToTv()
    const toDelete = copies.filter(({ hash, entry: { contentId } }) => {
      const entry = uploads[hash]
      // The piece may have been replaced or deleted meanwhile, and its id may belong to another picture now.
      if (entry?.contentId !== contentId || !Object.hasOwn(pieces, contentId!)) return false
      return this.clearScope === 'all' || !hasOtherPurpose(entry!, this.target.collectionId, others)
    })
    if (toDelete.length === 0) return
    await this.reachForDeletion()
    await this.delete([...new Set(toDelete.map(({ entry }) => entry.contentId!))])
  }

  private reachForDeletion(): Promise<void> {
    return this.host.tvConnections.reach(this.tv, null).catch(() => {
      throw this.lostConnection()
    })
  }

  private async delete(contentIds: readonly string[]): Promise<void> {
    const { pieces } = this.toClear!
    const connection = this.host.tvConnections.to(this.tv)
    // TVs give the ids of deleted pieces to new pictures. If Orvella quits before the TV confirms a deletion, nothing
    // tells the two apart if the piece has no date. So these ids are stored first, and the next sync leaves them alone.
    const uncertain = contentIds.filter((id) => !pieces[id])
    if (uncertain.length > 0) await this.store({ toClear: { ...this.toClear!, uncertain } })
    const { deleted, failed } = await this.host.pieceActions
      .delete(connection, contentIds, pieces)
      .catch((error: unknown) => {
        if (isTvError(error)) return { deleted: [], failed: [...contentIds] }
        throw error
      })
    this.deletedCount += deleted.length
    const left = Object.entries(pieces).filter(([id]) => !contentIds.includes(id) || failed.includes(id))
    this.toClear = { ...this.toClear!, pieces: Object.fromEntries(left) }
    await this.store({ deletedCount: this.deletedCount, toClear: this.toClear })
    if (failed.length === 0) return
    throw new Error(
      `Couldn't remove ${images(failed.length)} from ${this.target.tvName}. The TV didn't confirm the delete. Try again once the TV is responsive.`,
    )
  }

  private stoppedEarlyText(): string {
    return this.deletedCount > 0
      ? `Sync was stopped after removing ${images(this.deletedCount)} from ${this.target.tvName}. Nothing has been uploaded yet. Resume to upload this collection.`
      : 'Sync was stopped before any uploads. Resume to upload this collection.'
  }

  private removedText(): string {
    const { uploadedCount } = this.counts
    const sent = uploadedCount > 0 ? ` ${images(uploadedCount)} had been sent.` : ''
    return `The sync ended because ${this.target.tvName} was removed from your TVs.${sent}`
  }

  /**
   * Sends a picture, and deletes its old copy from the TV first, if there is one. The old copy isn't deleted earlier,
   * so that it stays on the TV if no new file can be made.
   */
  private async upload(
    item: SyncItem,
    { path }: PreparedPicture,
    oldCopy: ItemOnTv | undefined,
  ): Promise<void> {
    const { counts, host, target } = this
    const oldId = oldCopy?.entry.contentId ?? ''
    // Two pictures of the collection may share one old piece. After the first picture has replaced this piece, it must
    // not be deleted again, because the TV may have given its id to another photo.
    const known = oldCopy && (await host.uploadLedger.getEntry(this.tv, oldCopy.hash))
    const isReplaced = known?.contentId === oldId && Object.hasOwn(this.toClear?.pieces ?? {}, oldId)
    try {
      if (isReplaced) {
        await host.tvConnections.reach(this.tv, null)
        await this.delete([oldId])
      }
      const result = await host.uploads.send(path, this.tv, {
        artwork: artworkOf(item),
        attempts: 3,
        // Once the old copy is deleted, the new one is sent even if the user stops the sync. Otherwise, the TV would
        // lose the picture.
        shouldAbort: () => !isReplaced && this.isStopped(),
        purpose: {
          syncItemId: item.syncItemId,
          // The collection may get another id while the picture is being sent.
          get collectionId() {
            return target.collectionId
          },
        },
        formerPurposes: oldCopy?.entry,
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
          ownedUpload: !skippedDuplicate,
        }),
      )
    } catch (error) {
      if (error instanceof SyncEnded) throw error
      if (this.isStopped()) throw new SyncEnded('interrupted', stoppedText)
      if (isRetryableUploadError(error) && !host.tvConnections.isConnected(this.tv)) {
        throw this.lostConnection()
      }
      await this.noteFailure(item, error)
    }
  }

  private lostConnection(): SyncEnded {
    const { counts, target } = this
    const left = this.uploadTotalItems - this.processed
    return new SyncEnded(
      'interrupted',
      `Lost the connection to ${target.tvName}. ${counts.uploadedCount} uploaded so far. Reconnect and resume to upload the remaining ${images(left)}.`,
    )
  }

  private async noteFailure(item: SyncItem, error: unknown): Promise<void> {
    const text = messageOf(error)
    this.counts.failedCount += 1
    this.errors.add(text)
    await this.noteItem(createSyncStatusItem(item, { status: 'failed', error: text }))
  }

  private async countAsRemoved(): Promise<void> {
    this.totalItems -= 1
    this.uploadTotalItems -= 1
    await this.store({ totalItems: this.totalItems, uploadTotalItems: this.uploadTotalItems })
  }

  /** True if the picture was removed from the collection during the sync. */
  private async hasLeft(item: SyncItem): Promise<boolean> {
    const { collectionId, remoteImages } = this.target
    if (item.sourceKind === 'remote') {
      const rows = remoteImages && listSyncItems({ remoteImages })
      return rows !== undefined && !rows.some(({ syncItemId }) => syncItemId === item.syncItemId)
    }
    // While the manifest can't be read, this computer may not know the pictures that another computer has added.
    const state = await this.host.library.getCollectionState(collectionId).catch(() => null)
    return state !== null && !state.localArtifacts.some(({ assetId }) => assetId === item.assetId)
  }

  private async noteItem(record: SyncStatusItem): Promise<void> {
    this.processed += 1
    await this.store({ ...this.counts, items: { [record.syncItemId]: record } })
  }

  /**
   * Updates the stored status of this sync. The status is deleted together with its collection, so a missing status
   * ends the sync.
   */
  private async store(patch: Partial<TvSyncStatus>): Promise<TvSyncStatus> {
    const { host, target } = this
    const { collectionId, tvKey } = target
    const status = await host.library.updateExistingTvSyncStatus(collectionId, tvKey, patch)
    if (status) return status
    // The id of the collection or the TV has changed during the update, so the update is repeated with the new id.
    if (target.collectionId !== collectionId || target.tvKey !== tvKey) return this.store(patch)
    this.isStored = false
    throw new SyncEnded('cancelled')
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

  private async end({ state, reason }: SyncEnded): Promise<TvSyncStatus | CancelledSync> {
    if (state === 'interrupted' && this.isStored) {
      try {
        return await this.finish('interrupted', reason)
      } catch (error) {
        if (!(error instanceof SyncEnded)) throw error
      }
    }
    const { collectionId, tvKey, tvName } = this.target
    this.tell({ phase: 'complete', state: 'cancelled', lastError: null, ...this.counts })
    return { state: 'cancelled', collectionId, tvKey, tvName }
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
    return this.host.collectionSyncRuns.isStopRequested(collectionId, tvKey)
  }

  private tell(
    progress: Omit<
      CollectionSyncProgress,
      'collectionId' | 'tvKey' | 'tvName' | 'totalItems' | 'uploadTotalItems'
    >,
  ): void {
    const { totalItems, uploadTotalItems } = this
    const { collectionId, tvKey, tvName } = this.target
    this.host.pushes.toActiveWindow('collections.onTvSyncProgress', {
      collectionId,
      tvKey,
      tvName,
      totalItems,
      uploadTotalItems,
      ...progress,
    })
  }
}

/**
 * Returns the pictures that a sync of this collection sends. Throws while the collection's library files are still
 * being made.
 */
export async function loadSyncItems(
  { library }: Pick<Host, 'library'>,
  { collectionId = '', remoteImages }: Pick<CollectionSyncRequest, 'collectionId' | 'remoteImages'>,
): Promise<SyncItem[]> {
  const { conversionStatus } = await library.getCollectionState(collectionId)
  if (conversionStatus === 'converting') {
    throw new Error('Wait for collection conversion to finish before syncing')
  }
  const { artifacts, missing } = await library.findMissingArtifacts(collectionId)
  return listSyncItems({ artifacts, missing, remoteImages })
}
