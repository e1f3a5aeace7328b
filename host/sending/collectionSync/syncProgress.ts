import type {
  CancelledSync,
  CollectionSyncProgress,
  SyncStatusItem,
  TvSyncStatus,
} from '../../../shared/bridge/library'
import { imageCountText } from '../../../shared/imageCountText'
import { messageOf } from '../../../shared/messageOf'
import type { Host } from '../../host'
import type { StatusUpdate } from '../../library/tvSyncStatuses'
import { SyncEnded, type EndReason, type RunningSync } from './runningSync'

const stoppedText = 'Sync was stopped. Resume to continue uploading the remaining images.'

const countNames = {
  uploaded: 'uploadedCount',
  skipped_duplicate: 'skippedDuplicateCount',
  failed: 'failedCount',
} as const satisfies Record<SyncStatusItem['status'], string>

/** Counts what a sync has done, stores it in the sync's status, and tells the window. */
export class SyncProgress {
  readonly counts = {
    totalItems: 0,
    uploadTotalItems: 0,
    uploadedCount: 0,
    skippedDuplicateCount: 0,
    failedCount: 0,
    deletedCount: 0,
  }
  private readonly errors = new Set<string>()
  /** False as long as the stored status is that of the last sync. */
  private isStored = false

  constructor(
    private readonly host: Pick<Host, 'library' | 'pushes'>,
    private readonly ids: RunningSync['ids'],
  ) {}

  tellWindow(
    phase: CollectionSyncProgress['phase'],
    details: Pick<
      Partial<CollectionSyncProgress>,
      'currentItem' | 'itemId' | 'totalDeleteCount' | 'state' | 'lastError'
    > = {},
  ): void {
    const { collectionId, tvKey, tvName } = this.ids
    const news = { collectionId, tvKey, tvName, phase, ...this.counts, ...details }
    this.host.pushes.toMainOrOnboardingWindow('collections.onTvSyncProgress', news)
  }

  /** Stores what the sync is going to do, instead of the status of the last sync. */
  async storePlan(
    plan: Pick<TvSyncStatus, 'clearScope' | 'orientationMode' | 'toClear' | 'items'>,
    update: StatusUpdate,
  ): Promise<void> {
    const { collectionId, tvKey, tvName } = this.ids
    const beginning = { state: 'syncing', finishedAt: null, lastError: null, isDismissed: false } as const
    await this.host.library.updateTvSyncStatus(
      collectionId,
      tvKey,
      { ...beginning, ...this.counts, ...plan, tvName, startedAt: new Date().toISOString() },
      update,
    )
    this.isStored = true
  }

  /** Counts a picture, and stores what has become of it. */
  async storeOutcomeOrEndSync(record: SyncStatusItem): Promise<void> {
    this.counts[countNames[record.status]] += 1
    if (record.error) this.errors.add(record.error)
    await this.storeOrEndSync({ items: { [record.syncItemId]: record } })
  }

  /**
   * Subtracts a picture from the totals, because it was removed from the collection during the sync. Like all methods
   * named "…OrEndSync", it throws an error that ends the sync if the whole collection was deleted.
   */
  async subtractRemovedPictureOrEndSync(): Promise<void> {
    this.counts.totalItems -= 1
    this.counts.uploadTotalItems -= 1
    await this.storeOrEndSync({})
  }

  /**
   * Stores the current counts and further changes to the sync's status. If the collection was deleted during the sync,
   * this throws an error that ends the sync.
   */
  async storeOrEndSync(patch: Partial<TvSyncStatus>): Promise<void> {
    if (!(await this.storeIfPresent(patch))) throw new SyncEnded('stopped')
  }

  /**
   * Stores that no picture is left to send, and tells the window. The sync's state is then `failed` if a picture has
   * failed, and `cancelled` if the collection was deleted.
   */
  end(): Promise<TvSyncStatus | CancelledSync> {
    if (this.counts.failedCount === 0) return this.endAs('completed', null)
    return this.endAs('failed', [...this.errors].slice(0, 3).join('; ') || 'Some files failed to upload')
  }

  /**
   * Stores that the sync has stopped before its end, and tells the window. The state is then `interrupted`, so that the
   * user can resume the sync, or `cancelled` if no plan was stored yet or the collection was deleted.
   */
  endEarly(reason: EndReason): Promise<TvSyncStatus | CancelledSync> {
    return this.endAs('interrupted', this.textForEarlyEnd(reason))
  }

  async endWithError(error: unknown): Promise<void> {
    const lastError = messageOf(error)
    console.error('[CollectionSync] Sync failed:', lastError)
    if (this.isStored) {
      const failed = { state: 'failed', lastError, finishedAt: new Date().toISOString() } as const
      await this.storeIfPresent(failed).catch((reason: unknown) =>
        console.error('[CollectionSync] Could not store the failure:', reason),
      )
    }
    this.tellWindow('complete', { currentItem: 0, state: this.isStored ? 'failed' : 'aborted', lastError })
  }

  /**
   * How many pictures of this sync are done: sent, skipped or failed. Pictures that the TV had at the start don't
   * count.
   */
  get processedCount(): number {
    const { totalItems, uploadTotalItems, uploadedCount, skippedDuplicateCount, failedCount } = this.counts
    const skippedAtOnce = totalItems - uploadTotalItems
    return uploadedCount + skippedDuplicateCount + failedCount - skippedAtOnce
  }

  private async endAs(
    state: 'completed' | 'failed' | 'interrupted',
    lastError: string | null,
  ): Promise<TvSyncStatus | CancelledSync> {
    const finishedAt = new Date().toISOString()
    const status = this.isStored ? await this.storeIfPresent({ state, lastError, finishedAt }) : null
    if (status) {
      this.tellWindow('complete', { currentItem: this.processedCount, state, lastError })
      return status
    }
    const { collectionId, tvKey, tvName } = this.ids
    this.tellWindow('complete', { state: 'cancelled', lastError: null })
    return { state: 'cancelled', collectionId, tvKey, tvName }
  }

  private async storeIfPresent(patch: Partial<TvSyncStatus>): Promise<TvSyncStatus | null> {
    const { ids } = this
    const { collectionId, tvKey } = ids
    const status = await this.host.library.updateExistingTvSyncStatus(collectionId, tvKey, {
      ...this.counts,
      ...patch,
    })
    // If the id of the collection or the TV has changed during the update, the update is repeated with the new id.
    const isMoved = ids.collectionId !== collectionId || ids.tvKey !== tvKey
    return !status && isMoved ? this.storeIfPresent(patch) : status
  }

  private textForEarlyEnd(reason: EndReason): string {
    const { tvName } = this.ids
    const { uploadedCount, uploadTotalItems, deletedCount } = this.counts
    switch (reason) {
      case 'tv-removed': {
        const sent = uploadedCount > 0 ? ` ${imageCountText(uploadedCount)} had been sent.` : ''
        return `The sync ended because ${tvName} was removed from your TVs.${sent}`
      }
      case 'connection-lost': {
        const left = imageCountText(uploadTotalItems - this.processedCount)
        return `Lost the connection to ${tvName}. ${uploadedCount} uploaded so far. Reconnect and resume to upload the remaining ${left}.`
      }
      case 'stopped':
        if (this.processedCount > 0) return stoppedText
        return deletedCount > 0
          ? `Sync was stopped after removing ${imageCountText(deletedCount)} from ${tvName}. Nothing has been uploaded yet. Resume to upload this collection.`
          : 'Sync was stopped before any uploads. Resume to upload this collection.'
    }
  }
}
