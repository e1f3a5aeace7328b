import {
  syncCountSummary,
  syncProcessedCount,
  syncStatusLabel,
  type SyncRun,
} from '../../../collections/sync/syncTexts'

/** The data from which the card of a sync gets its texts and its progress bar. */
export interface FollowedSync extends SyncRun {
  uploadTotalItems?: number | null
  currentItem?: number | null
  totalDeleteCount?: number | null
}

const between = (least: number, value: number, most: number) => Math.min(most, Math.max(least, value))
const uploadTotalOf = (sync: FollowedSync) => sync.uploadTotalItems ?? sync.totalItems ?? 0

export function syncTitle({ state, phase, tvName }: FollowedSync): string {
  const isUploading = state === 'syncing' && phase === 'upload'
  return isUploading && tvName ? `Syncing to ${tvName}` : syncStatusLabel(state, phase)
}

/**
 * The length of the progress bar in percent. Deleting the TV's old art fills only the start of the bar, and uploads
 * fill the rest, so that the bar doesn't move backwards between the two.
 */
export function syncBarPercentage(sync: FollowedSync): number {
  const total = uploadTotalOf(sync)
  if (sync.state === 'completed') return 100
  if (sync.state !== 'syncing') {
    // Leaves out the pictures that the TV had before the sync.
    const presentCount = total && sync.totalItems ? sync.totalItems - total : 0
    const whole = total || sync.totalItems || 0
    if (!whole) return 0
    return between(4, Math.round(((syncProcessedCount(sync) - presentCount) / whole) * 100), 100)
  }
  if (sync.phase === 'prepare') return 4
  if (sync.phase === 'delete') {
    if (!sync.totalDeleteCount) return 8
    return between(6, Math.round(((sync.deletedCount ?? 0) / sync.totalDeleteCount) * 8) + 6, 14)
  }
  return total ? between(14, Math.round(((sync.currentItem ?? 0) / total) * 100), 96) : 100
}

const imagesDone = (done: number, total: number) => `${done}/${total} ${total === 1 ? 'image' : 'images'}`

export function syncProgressText(sync: FollowedSync): string {
  if (sync.state !== 'syncing') {
    return syncCountSummary(sync) || (sync.state === 'completed' ? 'Nothing new to upload' : 'TV sync')
  }
  if (sync.phase === 'prepare') return "Checking what's already on the TV…"
  if (sync.phase === 'delete') {
    return sync.totalDeleteCount
      ? `Removing ${imagesDone(sync.deletedCount ?? 0, sync.totalDeleteCount)}`
      : 'Removing current art…'
  }
  const total = uploadTotalOf(sync)
  return total ? imagesDone(between(1, sync.currentItem ?? 0, total), total) : 'Nothing new to upload'
}
