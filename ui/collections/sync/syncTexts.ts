import { toCount } from '../../window/counts'
import { toUserMessage } from '../../window/toUserMessage'

/** The data from which the texts below are made. `TvSyncStatus` and `ActiveSync` fit this type. */
export interface SyncRun {
  tvKey?: string | null
  tvName?: string | null
  state?: string | null
  phase?: string | null
  totalItems?: number | null
  uploadedCount?: number | null
  skippedDuplicateCount?: number | null
  failedCount?: number | null
  deletedCount?: number | null
  lastError?: string | null
}

export function syncStatusLabel(state: string | null | undefined, phase?: string | null): string {
  switch (state) {
    case 'syncing':
      return phase === 'prepare' ? 'Preparing' : phase === 'delete' ? 'Clearing TV' : 'Syncing'
    case 'completed':
      return 'Complete'
    case 'interrupted':
      return 'Stopped'
    case 'failed':
      return 'Some Images Failed'
    default:
      return 'Ready'
  }
}

/** The number of pictures that were uploaded, skipped or failed. */
export const syncProcessedCount = (run: SyncRun): number =>
  toCount(run.uploadedCount) + toCount(run.skippedDuplicateCount) + toCount(run.failedCount)

export function syncCountSummary(run: SyncRun): string {
  const counts: [unknown, string][] = [
    [run.uploadedCount, 'uploaded'],
    [run.skippedDuplicateCount, 'already on TV'],
    [run.failedCount, 'failed'],
    [run.deletedCount, 'removed'],
  ]
  return counts
    .filter(([count]) => toCount(count) > 0)
    .map(([count, outcome]) => `${count as number} ${outcome}`)
    .join(' · ')
}

/**
 * The reasons why a sync has failed or was interrupted, without repetitions. The host stores them as one text,
 * separated by semicolons.
 */
export const syncFailureReasons = (lastError: string | null | undefined): string[] => [
  ...new Set((lastError ?? '').split('; ').flatMap((text) => (text ? toUserMessage(text) : []))),
]
