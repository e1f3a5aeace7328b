import type { ListedTvSync, SyncState, TvSyncStatus } from '../../shared/bridge/library'
import type { TvKey } from '../../shared/tvKeys'
import type { DeepReadonly } from '../storage/atomicStorageService'
import { isObject } from '../../shared/jsonObject'
import { requireIdUsableAsFolderName } from './records/collectionStates'
import type { LibraryRecord } from './records/libraryRecord'
import { ownPropertyOrNull } from './records/libraryRecord'
import { withTvKeyRenamed } from '../tv/withTvKeyRenamed'

export interface StatusUpdate {
  /**
   * True if the `items` that `updateTvSyncStatus` gets replace all stored ones. By default, they are added to them.
   */
  replaceItems?: boolean
  /** The ids of the pictures to remove from the stored `items`. */
  pruneItemIds?: readonly string[]
}

/**
 * The progress of each collection's sync to each TV. It is stored on disk, so that a sync can continue after a restart.
 */
export class TvSyncStatuses {
  constructor(
    private readonly record: LibraryRecord,
    private readonly isoNow: () => string,
  ) {}

  /**
   * Changes the status of a sync, or creates it if there is none. The `items` in `patch` are added to the stored ones.
   */
  async updateTvSyncStatus(
    collectionId: string,
    tvKey: TvKey,
    patch: Partial<TvSyncStatus>,
    options: StatusUpdate = {},
  ): Promise<TvSyncStatus> {
    return (await this.change(collectionId, tvKey, patch, options))!
  }

  /**
   * Changes the status of a sync. Returns null and stores nothing if the sync has no status, for example because its
   * collection was deleted.
   */
  updateExistingTvSyncStatus(
    collectionId: string,
    tvKey: TvKey,
    patch: Partial<TvSyncStatus>,
  ): Promise<TvSyncStatus | null> {
    return this.change(collectionId, tvKey, patch, { mustExist: true })
  }

  private change(
    collectionId: string,
    tvKey: TvKey,
    patch: Partial<TvSyncStatus>,
    { replaceItems = false, pruneItemIds = [], mustExist = false }: StatusUpdate & { mustExist?: boolean },
  ): Promise<TvSyncStatus | null> {
    return this.record.runExclusive(async () => {
      const id = requireIdUsableAsFolderName(collectionId)
      const { tvSync } = this.record.readState()
      const ofCollection = ownPropertyOrNull(tvSync, id) ?? {}
      const current = ownPropertyOrNull(ofCollection, tvKey)
      if (mustExist && !current) return null
      const pruned = new Set(pruneItemIds)
      const kept = Object.entries((!replaceItems && current?.items) || {}).filter(
        ([itemId]) => !pruned.has(itemId),
      )
      const status = {
        state: 'idle',
        ...current,
        ...patch,
        items: { ...Object.fromEntries(kept), ...patch.items },
        updatedAt: this.isoNow(),
      } as TvSyncStatus
      await this.record.writeSyncsOrThrow({ ...tvSync, [id]: { ...ofCollection, [tvKey]: status } })
      return status
    })
  }

  async getTvSyncStatus(collectionId: string, tvKey: TvKey): Promise<TvSyncStatus | null> {
    const ofCollection = ownPropertyOrNull(this.record.readState().tvSync, collectionId)
    return ofCollection && structuredClone(ownPropertyOrNull(ofCollection, tvKey) as TvSyncStatus | null)
  }

  /**
   * Lists the syncs that are in one of the given states, or all syncs if no states are given. The sync that was updated
   * last comes first.
   */
  async listTvSyncStatuses({ states = [] }: { states?: readonly SyncState[] } = {}): Promise<ListedTvSync[]> {
    const listed = Object.entries(this.record.readState().tvSync).flatMap(([collectionId, statuses]) =>
      Object.entries(statuses ?? {})
        .filter(([, status]) => isObject(status) && (states.length === 0 || states.includes(status.state)))
        .map(([tvKey, status]) => ({ collectionId, tvKey, ...status })),
    )
    return (structuredClone(listed) as ListedTvSync[]).sort((one, other) =>
      compareTexts(other.updatedAt ?? '', one.updatedAt ?? ''),
    )
  }

  /** Marks all running syncs as interrupted and returns their number. Called when Orvella starts and quits. */
  markActiveTvSyncsInterrupted(
    reason = 'Sync was interrupted. Resume to continue uploading the remaining images.',
  ): Promise<number> {
    return this.record.runExclusive(async () => {
      const { tvSync } = this.record.readState()
      const now = this.isoNow()
      let count = 0
      const interrupt = (status: DeepReadonly<TvSyncStatus>): DeepReadonly<TvSyncStatus> => {
        if (status?.state !== 'syncing') return status
        count += 1
        return { ...status, state: 'interrupted', lastError: reason, finishedAt: now, updatedAt: now }
      }
      const swept = mapValues(tvSync, (statuses) => mapValues(statuses, interrupt))
      if (count > 0) await this.record.writeSyncsOrThrow(swept)
      return count
    })
  }

  /** Stores the statuses of a TV's syncs under its new key. Call this when a TV's key has changed. */
  changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    return this.record.runExclusive(() =>
      this.record.writeSyncsOrThrow(
        mapValues(this.record.readState().tvSync, (statuses) => withTvKeyRenamed(statuses, from, to)),
      ),
    )
  }
}

const mapValues = <T>(record: Readonly<Record<string, T>>, change: (value: T) => T): Record<string, T> =>
  Object.fromEntries(Object.entries(record ?? {}).map(([key, value]) => [key, change(value)]))

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
