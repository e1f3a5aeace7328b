import { CircleAlert, CircleCheck, CirclePause, RefreshCw } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import type { TvSyncStatus } from '../../../shared/bridge/library'
import { formatDateTimeLabel } from '../../../shared/automations/automationTiming'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Picture } from '../../parts/Picture'
import { getFailedSyncImages } from './failedSyncImages'
import { syncCountSummary, syncFailureReasons, syncProcessedCount, syncStatusLabel } from './syncTexts'
import styles from './SyncDialogs.module.css'

interface SyncDetailsModalProps {
  isOpen: boolean
  status: TvSyncStatus | null
  collectionName?: string | null
  images: readonly Artwork[]
  isResuming?: boolean
  onResume(): void
  onClose(): void
}

const icons: Record<string, typeof RefreshCw> = {
  completed: CircleCheck,
  failed: CircleAlert,
  interrupted: CirclePause,
}

/** Shows how the last sync of a collection ended, and which pictures failed. */
export function SyncDetailsModal(props: SyncDetailsModalProps) {
  const { isOpen, status, collectionName, images, isResuming = false, onResume, onClose } = props
  const state = status?.state ?? 'idle'
  const tv = status?.tvName || 'your TV'
  const Icon = icons[state] ?? RefreshCw
  const failed = getFailedSyncImages(status, images)
  // Reasons that are already shown with a picture in the list aren't repeated.
  const reasons = syncFailureReasons(status?.lastError).filter((reason) =>
    failed.every(({ error }) => error !== reason),
  )
  const hasStopped = state === 'failed' || state === 'interrupted'
  return (
    <Dialog
      isOpen={isOpen && status !== null}
      title={`${collectionName || 'Collection'} → ${tv}`}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Done</Button>
          {hasStopped && (
            <Button variant="primary" disabled={isResuming} onClick={onResume}>
              {isResuming ? 'Resuming...' : failed.length > 0 ? 'Retry Failed Images' : 'Resume Sync'}
            </Button>
          )}
        </>
      }
    >
      {status && (
        <>
          <p className={styles.state} data-state={state}>
            <Icon aria-hidden /> {syncStatusLabel(state)}
          </p>
          <p className={styles.text}>{progressText(status)}</p>
          <p>{syncCountSummary(status)}</p>
          {(status.skippedDuplicateCount ?? 0) > 0 && (
            <p className={styles.note}>
              "Already on TV" means {tv} already has an identical copy of the image, so it wasn't uploaded
              again. Use "Re-send This Collection" from the sync menu to upload fresh copies.
            </p>
          )}
          {reasons.length > 0 && state !== 'completed' && <p className={styles.error}>{reasons.join(' ')}</p>}
          {failed.length > 0 && (
            <section>
              <h3 className={styles.heading}>Failed images ({failed.length})</h3>
              <ul className={styles.failed}>
                {failed.map(({ key, label, thumbnail, error }) => (
                  <li key={key}>
                    <Picture src={thumbnail} alt="" className={styles.thumbnail} />
                    <span>
                      {label}
                      <small>{error}</small>
                    </span>
                  </li>
                ))}
              </ul>
            </section>
          )}
        </>
      )}
    </Dialog>
  )
}

function progressText(status: TvSyncStatus): string {
  const isRunning = status.state === 'syncing'
  const time = formatDateTimeLabel(isRunning ? status.startedAt : status.finishedAt || status.updatedAt)
  const processed = syncProcessedCount(status)
  const total = status.totalItems || processed
  const parts = [
    time && `${isRunning ? 'Started' : 'Finished'} ${time}`,
    total > 0 && `${processed} of ${total} images processed`,
  ]
  return parts.filter(Boolean).join(' · ')
}
