import { Monitor } from 'lucide-react'
import { CollectionFormModal } from '../../collections/form/CollectionFormModal'
import { isStoreBuildGuest } from '../../collections/pickableCollections'
import { publishedNotListedText } from '../../collections/sharing/publishingRules'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Spinner } from '../../parts/Spinner'
import { Tag } from '../../parts/Tag'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useStoreState } from '../../appStore'
import { CollectionSelect, GuestNote } from './CollectionSelect'
import { useSaveAndSendChoice, type SaveOrSendPictureProps, type Staging } from './useSaveAndSendChoice'
import { useChosenOrSuggestedTv } from './useChosenOrSuggestedTv'
import styles from './SaveOrSendPictureDialog.module.css'

/**
 * The dialog that appears before one picture is saved or sent. The user chooses a collection, and can adjust the
 * picture first. If the picture is only sent (`tempOnlyTvSend`), the dialog offers no collections.
 *
 * The open dialog is a component of its own, so that it unmounts when the user closes it. `useConnectTvThenSubmit` then
 * stops connecting the TV.
 */
export const SaveOrSendPictureDialog = (props: SaveOrSendPictureProps) =>
  props.isOpen ? <OpenDialog {...props} /> : null

function OpenDialog(props: SaveOrSendPictureProps) {
  const staging = useSaveAndSendChoice(props, useChosenOrSuggestedTv(props.tv), null)
  const isGuest = useStoreState(isStoreBuildGuest)
  const { form, canCollect, canSend } = staging
  const isSendOnly = Boolean(props.tempOnlyTvSend)
  if (form.isOpen) return <CollectionFormModal {...form} />
  return (
    <Dialog
      isOpen
      size="small"
      title={isSendOnly ? 'Send to your TV' : 'Which collection?'}
      onClose={props.onClose}
      actions={<Buttons staging={staging} isSendOnly={isSendOnly} />}
    >
      {!isSendOnly && (
        <div className={styles.panel}>
          <p>Save this image to a collection you can find again</p>
          <Collections staging={staging} />
          {isGuest && staging.areCollectionsReady && <GuestNote onSignIn={staging.signIn} />}
        </div>
      )}
      {canCollect && canSend && <Target staging={staging} />}
    </Dialog>
  )
}

function Collections({ staging }: { staging: Staging }) {
  const { canCollect, isLoading, areCollectionsReady, hasPublished, collection } = staging
  if (!canCollect) {
    return (
      <div className={styles.note}>
        <strong>Sign in to keep track of images.</strong>
        <p>Collections save every image you keep or send so you can find it again later.</p>
      </div>
    )
  }
  if (isLoading) {
    return (
      <p className={styles.loading}>
        <Spinner /> Loading collections...
      </p>
    )
  }
  if (collection) {
    return (
      <>
        <div className={styles.chosen}>
          <CollectionSelect staging={staging} />
          {collection.isLocalOnly && (
            <span
              role="img"
              aria-label="Local collection"
              {...tooltipAttributes('Desktop-only local collection')}
            >
              <Monitor />
            </span>
          )}
        </div>
        {collection.isLocalOnly && <p>This is a local collection on this desktop.</p>}
        {hasPublished && <p>{publishedNotListedText}</p>}
      </>
    )
  }
  if (hasPublished) return <p>{publishedNotListedText}</p>
  return (
    areCollectionsReady && (
      <div className={styles.note}>
        <strong>No collections yet.</strong>
        <p>Collections keep track of images you save or send to your TV so you can find them later.</p>
      </div>
    )
  )
}

function Target({ staging: { target, isConnecting } }: { staging: Staging }) {
  const state = isConnecting ? 'connecting' : target.state
  return (
    <div className={styles.target}>
      {state === 'connected' && (
        <Tag tone="on" dot>
          Sends to {target.name}
        </Tag>
      )}
      {state === 'connecting' && (
        <Tag tone="pending" dot>
          Connecting to {target.name}…
        </Tag>
      )}
      {state === 'none' && <Tag dot>Not connected · Upload to TV connects to {target.name} first</Tag>}
    </div>
  )
}

function Buttons({ staging, isSendOnly }: { staging: Staging; isSendOnly: boolean }) {
  const { canCollect, canSave, canSend, isConnecting, isBusy, areCollectionsReady, choose } = staging
  if (!canCollect) {
    return (
      <Button variant="primary" onClick={staging.signIn}>
        Sign In to Continue
      </Button>
    )
  }
  const cannotSend = isBusy || (!isSendOnly && !areCollectionsReady)
  const hasBoth = canSave && canSend
  return (
    <>
      <Button
        disabled={cannotSend}
        {...tooltipAttributes(hasBoth ? undefined : 'Change the crop or add a mat')}
        onClick={() => choose({ sendToTv: canSend, isManual: true })}
      >
        {hasBoth ? 'Adjust' : 'Adjust Art'}
      </Button>
      {canSave && (
        <Button
          variant={canSend ? 'plain' : 'primary'}
          disabled={isBusy || !areCollectionsReady}
          onClick={() => choose({ sendToTv: false, isManual: false })}
        >
          Save
        </Button>
      )}
      {canSend && (
        <Button
          variant="primary"
          busy={isBusy}
          disabled={cannotSend}
          onClick={() => choose({ sendToTv: true, isManual: false })}
        >
          {isConnecting ? 'Connecting...' : canSave ? 'Send' : 'Upload to TV'}
        </Button>
      )}
    </>
  )
}
