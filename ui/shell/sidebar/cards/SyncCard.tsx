import { useEffect, useRef, useState, type ReactNode } from 'react'
import { CircleStop, MonitorUp, RotateCw } from 'lucide-react'
import toast from 'react-hot-toast'
import { collectionNameColor, collectionBackground } from '../../../collections/form/collectionLook'
import { canUseCollections } from '../../../collections/pickableCollections'
import { syncFailureReasons, syncProcessedCount } from '../../../collections/sync/syncTexts'
import { tvKeyOf } from '../../../../shared/tvKeys'
import { hostBridge } from '../../../bridge'
import { Button } from '../../../parts/Button'
import { classes } from '../../../parts/classes'
import { ConfirmModal } from '../../../parts/ConfirmModal'
import { ProgressBar } from '../../../parts/ProgressBar'
import { tooltipWithNameIfCut } from '../../../parts/Tooltip'
import { useGo } from '../../../window/navigation'
import { useStore, useStoreActions, useStoreState } from '../../../appStore'
import type { ActiveSync } from '../../../collections/sync/activeSync'
import { SidebarCard } from './SidebarCard'
import { syncPercentage, syncProgressText, syncTitle } from './syncProgress'
import { useSyncMessagesAndResumeButton } from './useSyncMessagesAndResumeButton'
import cardStyles from './SidebarCard.module.css'
import styles from './SyncCard.module.css'

const warn = (error: unknown) => console.warn('[CollectionSync]', error)

/** How long the card of a finished sync stays visible, including the time in which it fades out. */
const farewellMs = 2600

/** Shows the sync of a collection to a TV. Only one sync runs at a time in the whole application. */
export function SyncCard() {
  const sync = useStoreState((state) => state.collectionSync.active)
  const { resume, isResuming } = useSyncMessagesAndResumeButton(sync)
  useUnfinishedSync(useFarewell(sync?.state))
  useEndOfSync(sync)
  usePicturesOfSync(sync)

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

/**
 * Shows a sync that has begun earlier: the running sync, or else one that was interrupted or has failed. Looks for one
 * when the window opens, when a user signs in, and each time `farewells` changes.
 */
function useUnfinishedSync(farewells: number) {
  const isAllowed = useStoreState((state) => canUseCollections(state) && state.userCollections.hasLoaded)
  const { getState } = useStore()
  const setActive = useStoreActions((actions) => actions.collectionSync.setActive)
  const getActiveTvSyncs = useStoreActions((actions) => actions.userCollections.getActiveTvSyncs)
  useEffect(() => {
    const isFollowing = () => Boolean(getState().collectionSync.active?.collectionId)
    if (!isAllowed || isFollowing()) return
    let isCurrent = true
    void getActiveTvSyncs().then((syncs) => {
      // The host also reports the stopped syncs of other users of this computer. Only those of the user's own
      // collections are shown.
      const own = new Set(getState().userCollections.collections.map(({ id }) => String(id)))
      const stopped = syncs.filter(({ collectionId }) => own.has(String(collectionId)))
      const found = syncs.find(({ isRunning }) => isRunning) ?? stopped[0]
      if (!found || !isCurrent || isFollowing()) return
      setActive({
        ...found,
        phase: found.state === 'syncing' ? 'upload' : null,
        currentItem: syncProcessedCount(found),
        updatedAt: Date.now(),
      })
    })
    return () => {
      isCurrent = false
    }
  }, [isAllowed, farewells, getState, setActive, getActiveTvSyncs])
}

/** Removes the card of a stopped sync when its user signs out, its collection is deleted or its TV is removed. */
function useEndOfSync(sync: ActiveSync | null) {
  const { collectionId, tvKey } = sync ?? {}
  const isAllowed = useStoreState(canUseCollections)
  const hasCollection = useStoreState(({ userCollections }) =>
    userCollections.collections.some(({ id }) => String(id) === String(collectionId)),
  )
  const hasTv = useStoreState(({ tvManagement }) =>
    tvManagement.selectedTVs.some((tv) => tvKeyOf(tv) === tvKey),
  )
  useClearOnceGone(sync, hasCollection)
  useClearOnceGone(sync, hasTv)
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const isStopped = sync !== null && sync.state !== 'syncing'
  useEffect(() => {
    if (isStopped && !isAllowed) clear()
  }, [isStopped, isAllowed, clear])
}

/**
 * `isThere` is false if the sync's user, collection or TV is gone. The card of a stopped sync then disappears. The card
 * of a running sync stays, so that the user can stop the sync.
 */
function useClearOnceGone(sync: ActiveSync | null, isThere: boolean) {
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const name = `${sync?.collectionId} ${sync?.tvKey}`
  const state = sync?.state
  const lastThere = useRef('')
  useEffect(() => {
    if (isThere) lastThere.current = name
    else if (lastThere.current === name && state && state !== 'syncing') {
      lastThere.current = ''
      clear()
    }
  }, [isThere, name, state, clear])
}

/** Tells the host when the pictures of a collection change during its sync, so that removed pictures aren't sent. */
function usePicturesOfSync(sync: ActiveSync | null) {
  const id = sync?.state === 'syncing' ? sync.collectionId : null
  const collection = useStoreState(({ userCollections }) =>
    id ? userCollections.collections.find((one) => one.id === id) : undefined,
  )
  const rows = collection?.imagesLoadFailed ? undefined : collection?.remoteImages
  const known = useRef({ id, rows })
  useEffect(() => {
    const { current: before } = known
    known.current = { id, rows }
    if (id && rows && before.id === id && before.rows && before.rows !== rows) {
      hostBridge.collections.picturesChanged(id, rows).catch(warn)
    }
  }, [id, rows])
}

/** Removes the card of a finished sync after a while. Returns how many cards were removed so far. */
function useFarewell(state: string | null | undefined): number {
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const [farewells, setFarewells] = useState(0)
  useEffect(() => {
    if (state !== 'completed') return
    const timer = setTimeout(() => {
      clear()
      setFarewells((count) => count + 1)
    }, farewellMs)
    return () => clearTimeout(timer)
  }, [state, clear])
  return farewells
}

function Card({ sync, children }: { sync: ActiveSync; children?: ReactNode }) {
  const { collectionId, tvKey, state, tvName, lastError } = sync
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
          hostBridge.collections.dismissTvSync({ collectionId, tvKey }).catch(warn)
        },
      }
  return (
    <div className={classes(styles.holder, state === 'completed' && styles.leaving)}>
      <SidebarCard
        title={syncTitle(sync)}
        icon={<MonitorUp aria-hidden />}
        corner={state === 'completed' ? undefined : corner}
      >
        <CollectionButton id={sync.collectionId} />
        {!isSyncing && tvName && <span className={cardStyles.text}>{tvName}</span>}
        <ProgressBar label="Sync progress" value={syncPercentage(sync) / 100} />
        <span className={cardStyles.text}>{syncProgressText(sync)}</span>
        {children && reason && (
          <p className={styles.error} {...tooltipWithNameIfCut(reason)}>
            {reason}
          </p>
        )}
        {children}
      </SidebarCard>
      <StopQuestion sync={sync} isOpen={isAsking && isSyncing} onClose={() => setAsking(false)} />
    </div>
  )
}

function CollectionButton({ id }: { id: string }) {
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
      {...tooltipWithNameIfCut(name)}
    >
      <span aria-hidden>{emoji || '🖼️'}</span>
      <span className={styles.name}>{name || 'Local collection'}</span>
    </button>
  )
}

function StopQuestion({ sync, isOpen, onClose }: { sync: ActiveSync; isOpen: boolean; onClose(): void }) {
  const cancelSync = useStoreActions((actions) => actions.userCollections.cancelCollectionTvSync)
  const stop = async () => {
    const { collectionId, tvKey } = sync
    try {
      await cancelSync({ collectionId, tvKey })
      toast('Stopping sync after the current image finishes.')
    } catch {
      toast.error('Failed to stop sync')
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
      onConfirm={stop}
      onCancel={onClose}
    />
  )
}
