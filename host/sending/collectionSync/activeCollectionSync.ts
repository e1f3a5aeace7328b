import type { Artwork } from '../../../shared/artwork'
import type { SyncTarget } from '../../../shared/bridge/library'
import type { TvKey } from '../../../shared/tvKeys'

export interface CollectionSyncRun extends SyncTarget {
  tvName: string | null
  startedAt: string
  /**
   * The account's current list of the collection's pictures. Missing if the list hasn't changed since the sync began.
   */
  remoteImages?: readonly Artwork[]
  /** Aborted if the user stops the sync. The sync then ends at once, even if it is still waiting for the TV. */
  connecting?: AbortController
}

const keyOf = (collectionId: string, tvKey: TvKey): string => `${collectionId}:${tvKey}`

/** Stores which collection is being synced, and which sync the user wants to stop. Only one sync runs at a time. */
export class ActiveCollectionSync {
  private active: CollectionSyncRun | null = null
  private readonly stopRequests = new Set<string>()

  getActiveRun(): CollectionSyncRun | null {
    return this.active
  }

  /**
   * Registers a sync that is about to start, or throws if another one is running. Call the returned function when the
   * sync has ended. If the collection or the TV gets another id, `run` is updated.
   */
  registerActiveRun(run: CollectionSyncRun): () => void {
    if (this.active) {
      const { collectionId, tvKey, tvName } = this.active
      const isSameCollection = collectionId === run.collectionId
      if (isSameCollection && tvKey === run.tvKey) throw new Error('This collection is already syncing.')
      throw new Error(
        `${isSameCollection ? 'This' : 'Another'} collection is already syncing to ${tvName || 'your TV'}. ` +
          'Wait for it to finish or stop it first.',
      )
    }
    this.active = run
    this.forgetStopRequest(run.collectionId, run.tvKey)
    return () => {
      if (this.active !== run) return
      this.active = null
      this.forgetStopRequest(run.collectionId, run.tvKey)
    }
  }

  /**
   * Stores the collection's new id for a running sync. Call this when a collection has got another id, for example
   * because its owner has signed in.
   */
  changeCollectionId(from: string, to: string): void {
    if (this.active?.collectionId === from) this.changeIds(this.active, { collectionId: to })
  }

  /** Stores the TV's new key for a running sync. Call this when a TV's key has changed. */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    if (this.active?.tvKey === from) this.changeIds(this.active, { tvKey: to })
  }

  /** Gives the account's new list of a collection to the sync that is running, so that it skips removed pictures. */
  updateRemoteImages(collectionId: string, remoteImages: readonly Artwork[]): void {
    if (this.active?.collectionId === collectionId) this.active.remoteImages = remoteImages
  }

  forgetStopRequest(collectionId: string, tvKey: TvKey): void {
    this.stopRequests.delete(keyOf(collectionId, tvKey))
  }

  isStopRequested(collectionId: string, tvKey: TvKey): boolean {
    return this.stopRequests.has(keyOf(collectionId, tvKey))
  }

  /** Asks a sync to stop, and returns whether it is running. The sync ends before it sends its next picture. */
  requestStop(target: Partial<SyncTarget> | null | undefined): {
    ok: true
    running: boolean
  } {
    const { collectionId, tvKey } = target ?? {}
    if (!collectionId || !tvKey) throw new Error('Missing collection or TV sync target')
    this.stopRequests.add(keyOf(collectionId, tvKey))
    const running = this.active?.collectionId === collectionId && this.active.tvKey === tvKey
    if (running) this.active!.connecting?.abort()
    return { ok: true, running }
  }

  /** Changes the ids of a running sync, and also those in the user's request to stop it, if there is one. */
  private changeIds(run: CollectionSyncRun, change: Partial<SyncTarget>): void {
    const isStopRequested = this.isStopRequested(run.collectionId, run.tvKey)
    this.forgetStopRequest(run.collectionId, run.tvKey)
    Object.assign(run, change)
    if (isStopRequested) this.stopRequests.add(keyOf(run.collectionId, run.tvKey))
  }
}
