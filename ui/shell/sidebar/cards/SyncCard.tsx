import { useState, type ReactNode } from 'react'
import { CircleStop, MonitorUp, RotateCw } from 'lucide-react'
import toast from 'react-hot-toast'
import { collectionNameColor, collectionBackground } from '../../../collections/form/collectionLook'
import { syncFailureReasons } from '../../../collections/sync/syncTexts'
import { tvKeyOf } from '../../../../shared/tvKeys'
import { tvNameOf } from '../../../../shared/tvName'
import { hostBridge } from '../../../bridge'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { ConfirmModal } from '../../../parts/ConfirmModal'
import { ProgressBar } from '../../../parts/ProgressBar'
import { nameTooltipAttributes } from '../../../parts/TooltipLayer'
import { useGo } from '../../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../../appStore'
import type { ActiveSync } from '../../../collections/sync/activeSync'
import { SidebarCard } from './SidebarCard'
import { syncBarPercentage, syncProgressText, syncTitle } from './syncProgress'
import { useRestoreAndRemoveSyncCard } from './useRestoreAndRemoveSyncCard'
import { syncMessageId, useSyncMessagesAndResume } from './useSyncMessagesAndResume'
import cardStyles from './SidebarCard.module.css'
import styles from './SyncCard.module.css'

const logWarning = (error: unknown) => console.warn('[CollectionSync]', error)

/** Shows the sync of a collection to a TV. Only one sync runs at a time in the whole application. */
export function SyncCard() {
  const sync = useStoreState((state) => state.collectionSync.active)
  const { resume, isResuming } = useSyncMessagesAndResume(sync)
  useRestoreAndRemoveSyncCard(sync)

  if (!sync?.collectionId) return null
  switch (sync.state) {
    case 'syncing':
    case 'completed':
      return <Card sync={sync} />
    case 'failed':
    case 'interrupted':
      return (
        <Card sync={sync}>
          <Button
            small
            icon={<RotateCw />}
            busy={isResuming}
            className={cardStyles.action}
            onClick={() => resume(sync)}
          >
            {isResuming ? 'Resuming...' : sync.failedCount ? 'Retry Failed' : 'Resume Sync'}
          </Button>
        </Card>
      )
    default:
      return null
  }
}

function Card({ sync, children }: { sync: ActiveSync; children?: ReactNode }) {
  const { collectionId, tvKey, state, lastError } = sync
  const tv = useStoreState(({ tvManagement }) =>
    tvManagement.selectedTVs.find((one) => tvKeyOf(one) === tvKey),
  )
  const tvName = tv ? tvNameOf(tv) : sync.tvName
  const reason = syncFailureReasons(lastError).join(' ')
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const [isAsking, setAsking] = useState(false)
  const isSyncing = state === 'syncing'
  const corner = isSyncing
    ? { label: 'Stop sync', icon: <CircleStop />, onClick: () => setAsking(true) }
    : {
        label: 'Dismiss sync card',
        onClick() {
          clear()
          hostBridge.collections.dismissTvSync({ collectionId, tvKey }).catch(logWarning)
        },
      }
  return (
    <div className={joinClassNames(styles.holder, state === 'completed' && styles.leaving)}>
      <SidebarCard
        title={syncTitle({ ...sync, tvName })}
        icon={<MonitorUp aria-hidden />}
        cornerButton={state === 'completed' ? undefined : corner}
      >
        <OpenCollectionButton id={sync.collectionId} />
        {!isSyncing && tvName && <span className={cardStyles.text}>{tvName}</span>}
        <ProgressBar label="Sync progress" fraction={syncBarPercentage(sync) / 100} />
        <span className={cardStyles.text}>{syncProgressText(sync)}</span>
        {children && reason && (
          <p className={styles.error} {...nameTooltipAttributes(reason)}>
            {reason}
          </p>
        )}
        {children}
      </SidebarCard>
      <StopQuestion sync={sync} isOpen={isAsking && isSyncing} onClose={() => setAsking(false)} />
    </div>
  )
}

function OpenCollectionButton({ id }: { id: string }) {
  const go = useGo()
  const collection = useStoreState((state) =>
    state.userCollections.collections.find((each) => String(each.id) === String(id)),
  )
  const { name, emoji, color } = collection ?? {}
  return (
    <button
      type="button"
      aria-label={`Open ${name || 'collection'}`}
      className={styles.collection}
      style={
        color
          ? { color: collectionNameColor(color), backgroundColor: collectionBackground(color) }
          : undefined
      }
      onClick={() => go('/collections', { state: { viewUserCollection: id } })}
      {...nameTooltipAttributes(name)}
    >
      <span aria-hidden>{emoji || '🖼️'}</span>
      <span className={styles.name}>{name || 'Local collection'}</span>
    </button>
  )
}

function StopQuestion({ sync, isOpen, onClose }: { sync: ActiveSync; isOpen: boolean; onClose(): void }) {
  const cancelSync = useStoreActions((actions) => actions.userCollections.cancelCollectionTvSync)
  const requestStop = async () => {
    const { collectionId, tvKey } = sync
    const id = syncMessageId(sync)
    // Shows this message before the request, because a sync that is still waiting for its TV ends at once. The message
    // about its end then replaces this one.
    toast('Stopping sync after the current image finishes.', { id })
    try {
      await cancelSync({ collectionId, tvKey })
    } catch {
      toast.error('Failed to stop sync', { id })
    }
    onClose()
  }
  return (
    <ConfirmModal
      isOpen={isOpen}
      title="Stop Sync?"
      message="This will stop the sync after the current image finishes. Anything already uploaded will stay on the TV, and you can resume later."
      confirmLabel="Stop Sync"
      confirmVariant="danger"
      onConfirm={requestStop}
      onCancel={onClose}
    />
  )
}
