/*
 * Starts, resumes and explains the sync of one collection to a TV. `useCollectionSync` supplies
 * the state of the sync and the functions that run it, while this code decides which buttons and
 * which of three dialogs are visible. A new sync goes from the button, through the choice of a TV
 * if none is connected, to the choice of a mode, and only then calls `start`. A stopped sync skips
 * these steps and calls `resume`.
 */
import { useState } from 'react'
import { Info, MonitorUp, RotateCw } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { TvSelectModal } from '../../send/sending/TvSelectModal'
import { connectTvOrShowDialogAndThrow } from '../../tv/connection/connectTvOrShowDialogAndThrow'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { CollectionSyncModeModal } from '../sync/CollectionSyncModeModal'
import { SyncDetailsModal } from '../sync/SyncDetailsModal'
import { syncCountSummary, syncStatusLabel } from '../sync/syncTexts'
import { useCollectionSync, type SyncedTv } from '../sync/useCollectionSync'
import type { UserCollection } from '../userCollection'
import styles from './UserCollectionScreen.module.css'

interface SyncButtonsProps {
  collection: UserCollection
  images: readonly Artwork[]
  /**
   * False hides the sync button altogether, while `isDisabled` leaves it visible but greyed out.
   * Neither affects "Resume Sync" or the details.
   */
  canSync: boolean
  isDisabled: boolean
}

/**
 * The buttons that sync a collection to a TV. This is a component of its own, so that the progress of a sync doesn't
 * render the pictures again.
 */
export function SyncButtons({ collection, images, canSync, isDisabled }: SyncButtonsProps) {
  const { connected, status, lastSync, isSyncing, isResuming, start, resume } = useCollectionSync(
    collection,
    images.length,
  )
  // One value for three dialogs, so that two can't be open at once. A `SyncedTv` object means that
  // the mode is being chosen for that TV. Without a connected TV the value goes from null to 'tv',
  // then to the chosen TV, and back to null when a mode is selected.
  const [dialog, setDialog] = useState<'tv' | 'details' | SyncedTv | null>(null)
  const hasSeveralTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 1)
  const close = () => setDialog(null)
  // `typeof null` is 'object' too, so a closed dialog also takes the first branch and gives null,
  // as intended.
  const syncTo = typeof dialog === 'object' ? dialog : null

  const connect = async (tv: WindowTv, signal: AbortSignal) => {
    // Throws if the TV can't be connected, which keeps the bridge from being told to use it. The
    // status is requested last, so that it is read after the switch to the new TV.
    await connectTvOrShowDialogAndThrow(tv, { signal })
    await hostBridge.tvConnection.connect(tv)
    return hostBridge.tvConnection.getStatus()
  }

  const hasStopped = status?.state === 'failed' || status?.state === 'interrupted'
  // An empty summary is dropped by `filter(Boolean)` in the label below, which then has no " · "
  // at its end.
  const summary = status ? syncCountSummary(status) : ''
  return (
    <>
      {canSync && (
        <Button
          icon={<MonitorUp />}
          disabled={isDisabled}
          busy={isSyncing}
          onClick={() => setDialog(connected ?? 'tv')}
        >
          <span className={styles.steady} data-widest="Sync Full Collection">
            {isSyncing ? 'Syncing...' : 'Sync Full Collection'}
          </span>
        </Button>
      )}
      {hasStopped && (
        <Button icon={<RotateCw />} disabled={isSyncing || isResuming} onClick={() => void resume()}>
          Resume Sync
        </Button>
      )}
      {(hasStopped || status?.state === 'completed') && (
        <IconButton
          icon={<Info />}
          aria-label="Sync Details"
          label={['Last sync: ' + syncStatusLabel(status.state), summary].filter(Boolean).join(' · ')}
          onClick={() => setDialog('details')}
        />
      )}
      <TvSelectModal
        isOpen={dialog === 'tv'}
        message="Choose a TV to sync this collection to"
        connect={connect}
        onConnected={({ tvKey, tvName }) => tvKey && setDialog({ tvKey, tvName })}
        onClose={close}
      />
      <CollectionSyncModeModal
        isOpen={syncTo !== null}
        collectionName={collection.name}
        tvName={syncTo?.tvName}
        onChooseTv={hasSeveralTvs ? () => setDialog('tv') : undefined}
        onSelect={(scope) => {
          // Closing only schedules a render. `syncTo` is a constant of the current render, so it
          // still holds the chosen TV on the next line.
          close()
          if (syncTo) void start(syncTo, scope)
        }}
        onClose={close}
      />
      <SyncDetailsModal
        isOpen={dialog === 'details'}
        status={lastSync}
        collectionName={collection.name}
        images={images}
        isResuming={isSyncing}
        onResume={() => {
          close()
          void resume()
        }}
        onClose={close}
      />
    </>
  )
}
