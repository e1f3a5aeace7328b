import { createElement } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { messageOf } from '../../../shared/messageOf'
import { serverText } from '../../window/requestFailure'
import { appStore } from '../../window/store/appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { toCollectionImageData } from './collectionImageData'

interface Counts {
  added: number
  duplicates: number
  errors: number
}

const failure = 'Failed to add to collection'
const isThereAlready = /already in|already exists|duplicate/i

/**
 * Puts one picture or a list of them into a collection, and tells how that went. Answers null when nothing is known
 * to have come of it.
 */
export async function addToCollection(
  collectionId: string,
  imageData: Artwork | readonly Artwork[],
  store: Pick<typeof appStore, 'getActions'> = appStore,
): Promise<Counts | null> {
  const { addImageThunk, addImagesBulkThunk } = store.getActions().userCollections
  const isList = Array.isArray(imageData)
  const items: Artwork[] = [imageData].flat()

  if (items.length > 1) {
    try {
      const imagesArray = items.map(toCollectionImageData)
      const {
        added = 0,
        duplicates = 0,
        errors = 0,
      } = await addImagesBulkThunk({ collectionId, imagesArray })
      const counts = { added, duplicates, errors }
      announce(counts, isList)
      return counts
    } catch (error) {
      console.error('Error adding to collection:', error)
      toast.error(toUserMessage(error, failure))
      return null
    }
  }

  const counts = { added: 0, duplicates: 0, errors: 0 }
  for (const item of items) {
    try {
      await addImageThunk({ collectionId, imageData: toCollectionImageData(item) })
      counts.added++
    } catch (error) {
      if (isThereAlready.test(serverText(error) ?? serverText(error, 'message') ?? messageOf(error))) {
        counts.duplicates++
        continue
      }
      console.error('Error adding image:', error)
      toast.error(toUserMessage(error, failure))
      return null
    }
  }
  announce(counts, isList)
  return counts
}

function announce({ added, duplicates, errors }: Counts, isList: boolean): void {
  if (added > 0) {
    const subject = !isList ? 'Image' : added === 1 ? '1 image' : `${added} images`
    toast.success(`${subject} added to collection`)
  }
  if (duplicates > 0) {
    const subject = isList && duplicates > 1 ? `${duplicates} images` : 'Image'
    toast(`${subject} already in collection`, { icon: createElement(Info) })
  }
  if (errors > 0) toast.error('Some images failed to add')
}
