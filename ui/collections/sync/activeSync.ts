import { action, type Action } from 'easy-peasy'
import type { CollectionSyncProgress, SyncState, SyncTarget } from '../../../shared/bridge/library'

/** A sync of one collection to one TV, as the sidebar shows it. */
export interface ActiveSync extends SyncTarget, Partial<Counts> {
  tvName?: string | null
  phase?: CollectionSyncProgress['phase'] | null
  state: SyncState | NonNullable<CollectionSyncProgress['state']>
  itemId?: string | null
  lastError?: string | null
  /** When the sync ended, as an ISO 8601 date. */
  finishedAt?: string | null
  /** When this record last changed, in milliseconds since 1970. */
  updatedAt: number
  /** The stopped sync that this sync continues. If this sync can't start, the window shows the stopped sync again. */
  resumed?: ActiveSync | null
}

export interface CollectionSync {
  /** The running sync, or the last one for as long as the sidebar shows its card. */
  active: ActiveSync | null
  setActive: Action<CollectionSync, ActiveSync | null>
  clear: Action<CollectionSync>
  updateFromProgress: Action<CollectionSync, SyncNews>
}

export const createCollectionSyncState = (): CollectionSync => ({
  active: null,
  setActive: action((state, record) => {
    state.active = record
  }),
  clear: action((state) => {
    state.active = null
  }),
  updateFromProgress: action((state, event) => {
    state.active = activeSyncAfterProgress(state.active, event)
  }),
})

const countNames = [
  'totalItems',
  'uploadTotalItems',
  'currentItem',
  'uploadedCount',
  'skippedDuplicateCount',
  'failedCount',
  'deletedCount',
  'totalDeleteCount',
] as const

type Counts = Record<(typeof countNames)[number], number>

/** News about a sync from the host. If a count is missing, it hasn't changed. */
type SyncNews = SyncTarget & Partial<CollectionSyncProgress>

/** News about a sync of another collection or to another TV replaces the current record. */
export function activeSyncAfterProgress(current: ActiveSync | null, event: SyncNews): ActiveSync {
  const now = new Date()
  const { collectionId, tvKey, tvName, phase, itemId, lastError } = event
  const isSameRun = current?.collectionId === collectionId && current.tvKey === tvKey
  const before = isSameRun ? current : null
  const hasEnded = phase === 'complete'
  const lastState = before?.state === 'syncing' ? null : before?.state
  const counts = countNames.map((name) => [name, event[name] ?? before?.[name] ?? 0])
  return {
    ...(Object.fromEntries(counts) as Counts),
    collectionId,
    tvKey,
    tvName: tvName ?? before?.tvName ?? null,
    phase: phase || before?.phase || null,
    state: hasEnded ? event.state || lastState || 'completed' : 'syncing',
    itemId: itemId ?? null,
    lastError: (hasEnded ? lastError : before?.lastError) ?? null,
    finishedAt: hasEnded ? now.toISOString() : null,
    updatedAt: now.getTime(),
    resumed: before?.resumed ?? null,
  }
}
