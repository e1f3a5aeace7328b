import type { TvRecord } from '../../../shared/bridge/tv'
import { isSameTv } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import type { CollectionSyncRun } from './activeCollectionSync'

/** Why a sync ends early. `stopped` also means that the collection was deleted during the sync. */
export type EndReason = 'stopped' | 'connection-lost' | 'tv-removed'

/** Thrown to end a sync early. */
export class SyncEnded extends Error {
  constructor(readonly reason: EndReason) {
    super(`The sync has ended early: ${reason}`)
  }
}

/** The collection and the TV of a sync that is under way. */
export class RunningSync {
  constructor(
    private readonly host: Pick<Host, 'settings' | 'activeCollectionSync'>,
    /** `ActiveCollectionSync` updates the ids of the collection and the TV if they change during the sync. */
    readonly ids: CollectionSyncRun & { tvName: string },
    /** The TV's last known record, by which the TV is found while its key is being changed. */
    private lastRecord: TvRecord,
  ) {}

  /** The TV's saved record. Ends the sync if the TV was removed. */
  get tv(): TvRecord {
    const { selectedTVs } = this.host.settings.current().tv
    const saved =
      selectedTVs.find(({ deviceKey }) => deviceKey === this.ids.tvKey) ??
      selectedTVs.find((tv) => isSameTv(tv, this.lastRecord))
    if (!saved) throw new SyncEnded('tv-removed')
    return (this.lastRecord = saved)
  }

  /** Whether the user has stopped the sync. */
  get isStopped(): boolean {
    return this.host.activeCollectionSync.isStopRequested(this.ids.collectionId, this.ids.tvKey)
  }

  throwIfStopped(): void {
    if (this.isStopped) throw new SyncEnded('stopped')
  }
}
