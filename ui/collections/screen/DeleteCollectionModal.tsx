/*
 * Asks the user to confirm the removal of a collection, then carries it out. The wording depends
 * on whether `isMissingFromAccount` holds for the collection; the store action `deleteCollection`
 * is the same in both cases. After a success the dialog closes and the user is taken to the list
 * of collections.
 */
import toast from 'react-hot-toast'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { usePrepareGoIfStillHere } from '../../window/history/navigation'
import { useStoreActions } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { getCollectionDisplayImageCount } from '../records/collectionDisplayImages'
import { isMissingFromAccount } from '../records/missingFromAccount'
import type { UserCollection } from '../userCollection'
import { systemWords } from '../../../shared/systemWords'

interface DeleteCollectionModalProps {
  isOpen: boolean
  collection: UserCollection
  onClose(): void
}

export function DeleteCollectionModal({ isOpen, collection, onClose }: DeleteCollectionModalProps) {
  const { id, name } = collection
  const isMissing = isMissingFromAccount(collection)
  const deleteCollection = useStoreActions((actions) => actions.userCollections.deleteCollection)
  const goIfStillHere = usePrepareGoIfStillHere()
  const confirm = async () => {
    // Called before the await, while the user is still on the screen where they confirmed. By the
    // time the deletion ends they may have gone elsewhere.
    const go = goIfStillHere()
    try {
      // If this rejects, the steps below are skipped: `onClose` isn't called, the route stays, and
      // only the error toast appears.
      await deleteCollection(id)
      onClose()
      go('/collections', { replace: true })
      toast.success(isMissing ? `Removed from this ${systemWords.computer}` : 'Collection deleted')
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to delete collection'))
    }
  }
  // Only the message for a missing collection uses this number: 1 gives "1 image", 0 gives "0
  // images".
  const count = getCollectionDisplayImageCount(collection)
  return (
    <ConfirmModal
      isOpen={isOpen}
      title={isMissing ? `Remove from this ${systemWords.computer}` : 'Delete Collection'}
      message={
        isMissing
          ? `This removes "${name}" and the ${count} image${count === 1 ? '' : 's'} saved in it from this ${systemWords.computer}. This can't be undone.`
          : `Are you sure you want to delete "${name}"? This action cannot be undone.`
      }
      confirmLabel={isMissing ? 'Remove' : 'Delete'}
      confirmVariant="danger"
      onConfirm={confirm}
      onCancel={onClose}
    />
  )
}
