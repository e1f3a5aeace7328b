import { imageCountText } from '../../../shared/imageCountText'
import { toCount } from '../../window/counts'
import { syncFailureReasons, type SyncRun } from './syncTexts'

/** The toast for the user when a sync has ended. Null if the sync hasn't ended. */
export function syncOutcomeMessage(
  run: SyncRun,
): { type: 'success' | 'info' | 'error'; message: string } | null {
  const tv = run.tvName || 'your TV'
  const uploaded = toCount(run.uploadedCount)
  const skipped = toCount(run.skippedDuplicateCount)
  const failed = toCount(run.failedCount)
  const deleted = toCount(run.deletedCount)
  const reason = syncFailureReasons(run.lastError).join(' ')
  switch (run.state) {
    case 'completed': {
      if (run.tvKey === 'simulated-tv') return { type: 'success', message: 'Simulated sync complete' }
      if (uploaded === 0 && skipped > 0) {
        const all = skipped === (toCount(run.totalItems) || skipped + failed) ? 'all ' : ''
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
