import { ListPlus, RefreshCw, Trash2 } from 'lucide-react'
import type { ClearScope } from '../../../shared/bridge/library'
import { Button } from '../../parts/Button'
import { ChoiceButton } from '../../parts/ChoiceButton'
import { Dialog } from '../../parts/Dialog'
import styles from './SyncDialogs.module.css'

interface CollectionSyncModeModalProps {
  isOpen: boolean
  collectionName?: string | null
  tvName?: string | null
  onSelect(scope: ClearScope): void
  /** Lets the user choose another TV. Missing if there is only one. */
  onChooseTv?(): void
  onClose(): void
}

/** Asks the user what to do with the art that is already on the TV. */
export function CollectionSyncModeModal(props: CollectionSyncModeModalProps) {
  const { isOpen, collectionName, tvName, onSelect, onChooseTv, onClose } = props
  const tv = tvName || 'your TV'
  return (
    <Dialog
      isOpen={isOpen}
      title={`Sync to ${tv}`}
      onClose={onClose}
      actions={
        <>
          {onChooseTv && <Button onClick={onChooseTv}>Other TV…</Button>}
          <Button onClick={onClose}>Cancel</Button>
        </>
      }
    >
      <p className={styles.text}>
        Choose how to sync {collectionName ? `"${collectionName}"` : 'this collection'} to {tv}.
      </p>
      <div className={styles.choices}>
        <ChoiceButton
          icon={<ListPlus />}
          name="Add to TV"
          detail={`Upload only what's new. Images already on ${tv} are skipped, and nothing is removed.`}
          onClick={() => onSelect('none')}
        />
        <ChoiceButton
          icon={<RefreshCw />}
          name="Re-send This Collection"
          detail={`Remove this collection's earlier uploads from ${tv}, then upload every image again. Other art on the TV stays.`}
          onClick={() => onSelect('collection')}
        />
        <ChoiceButton
          icon={<Trash2 />}
          name="Replace All My Photos"
          className={styles.danger}
          detail={`Delete everything in My Photos on ${tv}, including art from other apps and collections, then upload this collection.`}
          onClick={() => onSelect('all')}
        />
      </div>
    </Dialog>
  )
}
