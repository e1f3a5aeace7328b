import { useState } from 'react'
import { LayoutGrid, Monitor } from 'lucide-react'
import { Button } from '../../parts/Button'
import { Spinner } from '../../parts/Spinner'
import { Dot } from '../../parts/Tag'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import { AddTvModal } from '../../tv/adding/AddTvModal'
import { connectTvOrShowDialogAndThrow } from '../../tv/connection/connectTvOrShowDialogAndThrow'
import { TvSelectModal } from '../sending/TvSelectModal'
import { CollectionSelect } from './CollectionSelect'
import type { Staging } from './useSaveAndSendChoice'
import styles from './ImportFooter.module.css'

interface ImportFooterProps {
  staging: Staging
  /** The number of photos to import, without the skipped ones. 0 while photos are still being measured. */
  count: number
  onCollage(): void
}

/**
 * The footer of the import screen: menus for the collection and the TV, and the buttons that save and send the photos.
 */
export function ImportFooter({ staging, count, onCollage }: ImportFooterProps) {
  const {
    target,
    isConnecting,
    isBusy,
    canCollect,
    canSave,
    canSend,
    areCollectionsReady,
    isLoading,
    choose,
  } = staging
  if (!canCollect) {
    return (
      <footer className={styles.foot}>
        <Button variant="primary" className={styles.last} onClick={staging.signIn}>
          Sign in to continue
        </Button>
      </footer>
    )
  }
  const nothingToDo = isBusy || count === 0
  const isConnected = target.state === 'connected'
  return (
    <footer className={styles.foot}>
      <TvButton staging={staging} />
      {isLoading ? <Spinner label="Loading collections" /> : <CollectionSelect staging={staging} />}
      <span className={styles.last} />
      <Button
        icon={<LayoutGrid />}
        disabled={nothingToDo}
        {...tooltipAttributes(
          count === 1
            ? 'Spread this photo across a multi-panel layout'
            : `Combine these ${count} photos into one collage`,
        )}
        onClick={onCollage}
      >
        {count === 1 ? 'Polyptych' : 'Collage'}
      </Button>
      {canSave && (
        <Button
          variant={canSend ? 'plain' : 'primary'}
          disabled={nothingToDo || !areCollectionsReady}
          onClick={() => choose({ sendToTv: false, isManual: false })}
        >
          Save
        </Button>
      )}
      {canSend && (
        <Button
          variant="primary"
          busy={isBusy}
          disabled={nothingToDo || !areCollectionsReady}
          {...tooltipAttributes(
            isConnected ? `Crop and upload to ${target.name}` : `Connects to ${target.name} first`,
          )}
          onClick={() => choose({ sendToTv: true, isManual: false })}
        >
          {isConnecting ? 'Connecting...' : 'Send'}
        </Button>
      )}
    </footer>
  )
}

/** Shows the TV that the photos are sent to, and the state of the connection to this TV. */
function TvButton({ staging: { target, hasTvs, isConnecting, isBusy } }: { staging: Staging }) {
  const [dialog, setDialog] = useState<'choose' | 'add' | null>(null)
  const close = () => setDialog(null)
  const state = isConnecting ? 'connecting' : target.state
  const [tone, status] = (
    {
      connected: ['on', 'Connected'],
      connecting: ['pending', 'Connecting…'],
      none: ['off', 'Not connected'],
    } as const
  )[state]
  const hint = !hasTvs
    ? 'Add a Frame TV to send art straight to it'
    : target.state === 'connected'
      ? 'Switch TV'
      : `Connects to ${target.name} first`
  return (
    <>
      <button
        type="button"
        className={styles.tv}
        disabled={isBusy}
        {...nameTooltipAttributes(target.name, hint)}
        onClick={() => setDialog(hasTvs ? 'choose' : 'add')}
      >
        <Monitor aria-hidden />
        <span className={styles.tvTexts}>
          <span className={styles.tvName}>{!hasTvs ? 'Add a TV' : target.name}</span>
          {hasTvs && (
            <span className={styles.tvStatus}>
              <Dot tone={tone} /> {status}
            </span>
          )}
        </span>
      </button>
      <TvSelectModal
        isOpen={dialog === 'choose'}
        title="Choose a TV"
        message="Photos you send will go to this TV"
        connect={(tv, signal) => connectTvOrShowDialogAndThrow(tv, { signal }).then(() => tv)}
        onConnected={(tv) => {
          target.choose(tv)
          close()
        }}
        onClose={close}
      />
      <AddTvModal isOpen={dialog === 'add'} onClose={close} />
    </>
  )
}
