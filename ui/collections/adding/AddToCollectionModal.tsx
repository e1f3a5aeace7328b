import { useEffect, useRef, useState } from 'react'
import { Plus } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { Button } from '../../parts/Button'
import { ChoiceButton } from '../../parts/ChoiceButton'
import { Dialog } from '../../parts/Dialog'
import { Spinner } from '../../parts/Spinner'
import { useGo } from '../../window/history/navigation'
import { useStore, useStoreActions, useStoreState } from '../../appStore'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import { toUserMessage } from '../../window/toUserMessage'
import { CollectionFormModal } from '../form/CollectionFormModal'
import { isOwnPhotoOrRender } from '../records/accountImageRecords'
import { isMissingFromAccount } from '../records/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../pickableCollections'
import { publishedNotForFilesText, publishedNotListedText } from '../sharing/publishingRules'
import type { CollectionData } from '../store/saveCollection'
import { useLoadAgainRowProps } from '../useLoadAgainRowProps'
import { useUserCollections } from '../useUserCollections'
import type { UserCollection } from '../userCollection'
import { addToCollectionAndShowResult } from './addToCollectionAndShowResult'
import { CollectionButton } from './CollectionButton'
import { idsOfPickableCollectionsWithAny } from './idsOfPickableCollectionsWithAny'
import styles from './AddToCollectionModal.module.css'

export interface AddToCollectionModalProps {
  isOpen: boolean
  /** The pictures to add. If this is an array, the success message says how many were added. */
  imageData: Artwork | readonly Artwork[] | null
  /** In "select" mode, the dialog adds nothing and only calls `onSelectCollection`. */
  mode?: 'add' | 'select'
  onClose(): void
  /**
   * Called when the dialog begins to add the pictures. The caller must keep the pictures' files until `done` is
   * settled, even if the dialog is closed earlier.
   */
  onAdding?(done: Promise<unknown>): void
  /**
   * Called after at least one picture was added. `wasOpen` is false if the user had closed the dialog before that, or
   * had opened it for other pictures.
   */
  onSuccess?(options: { wasOpen: boolean }): void
  onSelectCollection?(collection: UserCollection): void
}

/**
 * A dialog that adds pictures to one of the user's collections, or only lets the user choose a collection. Users who
 * can't have collections are asked to sign in.
 */
export function AddToCollectionModal(props: AddToCollectionModalProps) {
  const mayCollect = useStoreState(canUseCollections)
  return mayCollect ? <CollectionsDialog {...props} /> : <SignInRequired {...props} />
}

function SignInRequired({ isOpen, onClose }: AddToCollectionModalProps) {
  const go = useGo()
  const signIn = () => {
    onClose()
    go('/auth', { state: { returnTo: -1 } })
  }
  return (
    <Dialog
      isOpen={isOpen}
      size="small"
      title="Sign In Required"
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={signIn}>
          Sign In
        </Button>
      }
    >
      Sign in to create collections and save your favorite images.
    </Dialog>
  )
}

function CollectionsDialog(props: AddToCollectionModalProps) {
  const { isOpen, imageData, mode = 'add', onClose, onSuccess, onSelectCollection } = props
  const store = useStore()
  const saveCollection = useStoreActions((actions) => actions.userCollections.saveCollection)
  const [isCreating, setCreating] = useState(false)
  const [lastCreatedId, setLastCreatedId] = useState<string | null>(null)
  const isSelecting = mode === 'select'

  // The pictures for which the dialog is open now, or null while it is closed. When adding ends, the user may have
  // closed the dialog, or opened it for other pictures.
  const shown = useRef<AddToCollectionModalProps['imageData']>(null)
  useEffect(() => {
    shown.current = isOpen ? imageData : null
    return () => {
      shown.current = null
    }
  }, [isOpen, imageData])

  const selectOrAddTo = async (collection: UserCollection) => {
    if (isSelecting && onSelectCollection) {
      onSelectCollection(collection)
      return onClose()
    }
    if (!imageData) return
    const adding = withPageKeptOpen(() => addToCollectionAndShowResult(collection.id, imageData, store))
    props.onAdding?.(adding)
    const counts = await adding
    if (!counts) return
    const wasOpen = shown.current === imageData
    if (counts.added + counts.duplicates > 0 && wasOpen) onClose()
    if (counts.added > 0) onSuccess?.({ wasOpen })
  }

  const create = async (data: CollectionData) => {
    try {
      const saved = await saveCollection(data)
      setCreating(false)
      setLastCreatedId(saved.id)
      toast.success('Collection created')
      if (!isSelecting || !onSelectCollection) return
      onSelectCollection({ ...data, ...saved })
      onClose()
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to create collection'))
    }
  }

  return (
    <>
      <Dialog isOpen={isOpen} size="small" title={titleFor(imageData, isSelecting)} onClose={onClose}>
        <ul className={styles.list}>
          <li>
            <ChoiceButton icon={<Plus />} name="Create New Collection" onClick={() => setCreating(true)} />
          </li>
          <CollectionChoices {...props} {...{ isSelecting, lastCreatedId }} onChoose={selectOrAddTo} />
        </ul>
      </Dialog>
      <CollectionFormModal isOpen={isCreating} onSave={create} onClose={() => setCreating(false)} />
    </>
  )
}

function titleFor(imageData: AddToCollectionModalProps['imageData'], isSelecting: boolean): string {
  if (isSelecting) return 'Choose Collection'
  const count = Array.isArray(imageData) ? imageData.length : 1
  return count > 1 ? `Add ${count} Images to Collection` : 'Add to Collection'
}

interface ChoicesProps extends Pick<AddToCollectionModalProps, 'isOpen' | 'imageData'> {
  isSelecting: boolean
  /** The collection that was created last in this dialog. It comes first, because a long list would hide it. */
  lastCreatedId: string | null
  onChoose(collection: UserCollection): Promise<void>
}

function CollectionChoices({ isOpen, imageData, isSelecting, lastCreatedId, onChoose }: ChoicesProps) {
  const { collections, hasLoaded, hasFailed } = useUserCollections(isOpen)
  const loadAgainRow = useLoadAgainRowProps()
  const items: Artwork[] = imageData ? [imageData].flat() : []
  // Published collections accept only art from catalogues, no files of this computer.
  const isForFiles = isSelecting || items.some(isOwnPhotoOrRender)
  const pickable = filterPickableCollections(collections)
  const hidesPublished = isForFiles && pickable.some(({ isPublic }) => isPublic)
  const offered = pickable
    .filter(({ isPublic }) => !isForFiles || !isPublic)
    .sort((one, other) => Number(other.id === lastCreatedId) - Number(one.id === lastCreatedId))
  const holding = idsOfPickableCollectionsWithAny(items, collections)

  return (
    <>
      {hasFailed && (
        <li>
          <ChoiceButton {...loadAgainRow} />
        </li>
      )}
      {offered.map((collection) => (
        <li key={collection.id}>
          <CollectionButton
            collection={collection}
            hasAnyPictureToAdd={holding.has(collection.id)}
            onChoose={isMissingFromAccount(collection) ? null : () => onChoose(collection)}
          />
        </li>
      ))}
      {!hasLoaded && !hasFailed && (
        <li className={styles.note}>
          <Spinner /> Loading collections...
        </li>
      )}
      {hidesPublished && (
        <li className={styles.published}>
          {isSelecting ? publishedNotListedText : publishedNotForFilesText}
        </li>
      )}
      {offered.length === 0 && hasLoaded && !hidesPublished && (
        <li className={styles.empty}>
          <strong>No collections yet</strong>
          Create a collection to get started
        </li>
      )}
    </>
  )
}
