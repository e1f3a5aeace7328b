import type { SyncTarget } from '../../../shared/bridge/library'
import type { HostTvKey } from '../../../shared/tvKeys'

export interface CollectionSyncRun extends SyncTarget {
  tvName: string | null
  startedAt: string
}

const getCollectionSyncRunKey = (collectionId: string, tvKey: HostTvKey): string => `${collectionId}:${tvKey}`

/**
 * Which collection is being sent to which TV, and what its user wants stopped. Only one runs in the whole
 * application: a TV confirms a picture without naming it, so two syncs would take each other's confirmations.
 */
export class CollectionSyncRuns {
  private active: CollectionSyncRun | null = null
  private readonly cancelled = new Set<string>()

  getActiveCollectionSyncRun(): CollectionSyncRun | null {
    return this.active
  }

  /** Takes the one place, or fails when it is taken. Answers how to give it back. */
  start(run: CollectionSyncRun): () => void {
    if (this.active?.collectionId === run.collectionId) throw new Error('This collection is already syncing.')
    if (this.active) {
      throw new Error(
        `Another collection is already syncing to ${this.active.tvName || 'your TV'}. ` +
          'Wait for it to finish or stop it first.',
      )
    }
    this.active = run
    this.clearCollectionSyncCancel(run.collectionId, run.tvKey)
    return () => {
      if (this.active !== run) return
      this.active = null
      this.clearCollectionSyncCancel(run.collectionId, run.tvKey)
    }
  }

  requestCollectionSyncCancel(collectionId: string, tvKey: HostTvKey): void {
    this.cancelled.add(getCollectionSyncRunKey(collectionId, tvKey))
  }

  clearCollectionSyncCancel(collectionId: string, tvKey: HostTvKey): void {
    this.cancelled.delete(getCollectionSyncRunKey(collectionId, tvKey))
  }

  isCollectionSyncCancelRequested(collectionId: string, tvKey: HostTvKey): boolean {
    return this.cancelled.has(getCollectionSyncRunKey(collectionId, tvKey))
  }

  /** The running sync sees the request at its next step and stops there. */
  handleCancelCollectionTvSync(target: Partial<SyncTarget> | null | undefined): {
    ok: true
    running: boolean
  } {
    const { collectionId, tvKey } = target ?? {}
    if (!collectionId || !tvKey) throw new Error('Missing collection or TV sync target')
    this.requestCollectionSyncCancel(collectionId, tvKey)
    return { ok: true, running: this.active?.collectionId === collectionId && this.active.tvKey === tvKey }
  }
}
