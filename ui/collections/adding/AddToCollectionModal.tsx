import { createElement, useState } from 'react'
import { Info, Plus } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { useStoreActions, useStoreState } from '../../window/store/appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { CollectionFormModal } from '../form/CollectionFormModal'
import { filterPickableCollections } from '../pickableCollections'
import type { CollectionData } from '../store/saveCollection'
import type { UserCollection } from '../userCollection'
import { toCollectionImageData } from './collectionImageData'

export interface AddToCollectionModalProps {
  isOpen: boolean
  /** A list is spoken of as several, even if it holds one. */
  imageData: Artwork | readonly Artwork[] | null
  /** "select" adds nothing: the caller fills the chosen collection. */
  mode?: 'add' | 'select'
  onClose(): void
  /** Something was really added. */
  onSuccess?(): void
  onSelectCollection?(collection: UserCollection): void
}

export function AddToCollectionModal({
  isOpen,
  imageData,
  mode = 'add',
  onClose,
  onSuccess,
  onSelectCollection,
}: AddToCollectionModalProps) {
  const collections = useStoreState((state) => state.userCollections.collections)
  const { addImagesBulkThunk, saveCollection } = useStoreActions((actions) => actions.userCollections)
  const [isCreating, setCreating] = useState(false)
  const items = imageData === null ? [] : [imageData].flat()

  const choose = async (collection: UserCollection) => {
    if (mode === 'select') {
      onSelectCollection?.(collection)
      return onClose()
    }
    try {
      const imagesArray = items.map(toCollectionImageData)
      const { added = 0 } = await addImagesBulkThunk({ collectionId: collection.id, imagesArray })
      onClose()
      if (added === 0) return void toast('Image already in collection', { icon: createElement(Info) })
      toast.success('Image added to collection')
      onSuccess?.()
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to add to collection'))
    }
  }
  const create = async (data: CollectionData) => {
    try {
      await saveCollection(data)
      setCreating(false)
    } catch {
      toast.error('Failed to create collection')
    }
  }

  return (
    <>
      <Dialog
        isOpen={isOpen}
        size="small"
        title={mode === 'select' ? 'Choose Collection' : 'Add to Collection'}
        onClose={onClose}
      >
        <Button icon={<Plus />} onClick={() => setCreating(true)}>
          Create New Collection
        </Button>
        {filterPickableCollections(collections).map((collection) => (
          <Button key={collection.id} onClick={() => void choose(collection)}>
            {collection.emoji} {collection.name}
          </Button>
        ))}
      </Dialog>
      <CollectionFormModal isOpen={isCreating} onSave={create} onClose={() => setCreating(false)} />
    </>
  )
}
