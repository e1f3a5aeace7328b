import { imageCountText } from '../../window/counts'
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

const numberOf = (value: unknown): number => (typeof value === 'number' && value > 0 ? value : 0)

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
  numberOf(run.uploadedCount) + numberOf(run.skippedDuplicateCount) + numberOf(run.failedCount)

export function syncCountSummary(run: SyncRun): string {
  const counts: [unknown, string][] = [
    [run.uploadedCount, 'uploaded'],
    [run.skippedDuplicateCount, 'already on TV'],
    [run.failedCount, 'failed'],
    [run.deletedCount, 'removed'],
  ]
  return counts
    .filter(([count]) => numberOf(count) > 0)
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

/** The message for the user when a sync has ended. Null if the sync hasn't ended. */
export function syncOutcomeMessage(
  run: SyncRun,
): { type: 'success' | 'info' | 'error'; message: string } | null {
  const tv = run.tvName || 'your TV'
  const uploaded = numberOf(run.uploadedCount)
  const skipped = numberOf(run.skippedDuplicateCount)
  const failed = numberOf(run.failedCount)
  const deleted = numberOf(run.deletedCount)
  const reason = syncFailureReasons(run.lastError).join(' ')
  switch (run.state) {
    case 'completed': {
      if (run.tvKey === 'simulated-tv') return { type: 'success', message: 'Simulated sync complete' }
      if (uploaded === 0 && skipped > 0) {
        const all = skipped === (numberOf(run.totalItems) || skipped + failed) ? 'all ' : ''
        const had = `${tv} already has ${all}${imageCountText(skipped)} from this collection.`
        return { type: 'info', message: `${had} Nothing new to upload.` }
      }
      if (uploaded === 0 && deleted > 0) {
        return { type: 'success', message: `Removed ${imageCountText(deleted)} from ${tv}.` }
      }
      return skipped > 0
        ? { type: 'success', message: `Synced to ${tv}: ${uploaded} uploaded, ${skipped} already there.` }
        : { type: 'success', message: `Synced ${imageCountText(uploaded)} to ${tv}.` }
    }
    case 'failed': {
      // A sync can also fail before it sends any picture, for example if the TV refuses to delete old pieces.
      if (failed === 0 && reason) return { type: 'error', message: reason }
      const others = uploaded > 0 ? ` (${uploaded} uploaded)` : ''
      const message = `${imageCountText(failed)} failed to sync to ${tv}${others}. ${reason}`
      return { type: 'error', message: message.trim() }
    }
    case 'interrupted':
      return {
        type: 'info',
        message: reason || `Sync stopped. ${uploaded} uploaded so far. Resume anytime.`,
      }
    case 'cancelled':
      return {
        type: 'info',
        message:
          uploaded > 0
            ? `The sync ended because its collection was deleted. ${imageCountText(uploaded)} had been sent to ${tv}.`
            : 'Sync stopped before anything was uploaded.',
      }
    case 'aborted':
      return { type: 'error', message: reason || "The sync couldn't start." }
    default:
      return null
  }
}
