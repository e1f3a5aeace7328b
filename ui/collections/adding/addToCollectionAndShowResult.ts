import { createElement } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { messageOf } from '../../../shared/messageOf'
import { imageCountText } from '../../../shared/imageCountText'
import { isNotFound, serverErrorText } from '../../window/requestFailure'
import { appStore } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { withoutPicturesOnlyWindowRecognises } from '../findPicturesNotInCollection'
import { toCollectionImageData } from './toCollectionImageData'

interface Counts {
  added: number
  duplicates: number
  errors: number
}

const failure = 'Failed to add to collection'
const isThereAlready = /already in|already exists|duplicate/i

/** Tells the user how many pictures were added. The numbers are left out if the user has chosen a single picture. */
function showCounts({ added, duplicates, errors }: Counts, isList: boolean): void {
  if (added > 0) toast.success(`${isList ? imageCountText(added) : 'Image'} added to collection`)
  if (duplicates > 0) {
    const which = isList && duplicates > 1 ? imageCountText(duplicates) : 'Image'
    toast(`${which} already in collection`, { icon: createElement(Info) })
  }
  if (errors > 0) toast.error('Some images failed to add')
}

/**
 * Adds one or several pictures to a collection and shows the result to the user. Returns how many pictures were added,
 * were already in the collection, or failed. Returns null if the whole request failed.
 */
export async function addToCollectionAndShowResult(
  collectionId: string,
  imageData: Artwork | readonly Artwork[],
  store: Pick<typeof appStore, 'getActions' | 'getState'> = appStore,
): Promise<Counts | null> {
  const { addImageThunk, addImagesBulkThunk, loadUserCollections } = store.getActions().userCollections
  const isList = Array.isArray(imageData)
  const chosen: Artwork[] = [imageData].flat()
  const collection = store.getState().userCollections.collections.find(({ id }) => id === collectionId)
  const items = collection ? await withoutPicturesOnlyWindowRecognises(chosen, collection) : chosen
  const known = chosen.length - items.length
  const fail = (error: unknown) => {
    toast.error(toUserMessage(error, failure))
    // Another device has deleted the collection. Reloading removes it from the list.
    if (isNotFound(error)) void loadUserCollections()
    return null
  }

  if (items.length > 1) {
    try {
      const imagesArray = items.map(toCollectionImageData)
      const {
        added = 0,
        duplicates = 0,
        errors = 0,
      } = await addImagesBulkThunk({ collectionId, imagesArray })
      const counts = { added, duplicates: duplicates + known, errors }
      showCounts(counts, isList)
      return counts
    } catch (error) {
      console.error('Error adding to collection:', error)
      return fail(error)
    }
  }

  const counts = { added: 0, duplicates: known, errors: 0 }
  for (const item of items) {
    try {
      await addImageThunk({ collectionId, imageData: toCollectionImageData(item) })
      counts.added++
    } catch (error) {
      if (
        isThereAlready.test(serverErrorText(error) ?? serverErrorText(error, 'message') ?? messageOf(error))
      ) {
        counts.duplicates++
        continue
      }
      console.error('Error adding image:', error)
      return fail(error)
    }
  }
  showCounts(counts, isList)
  return counts
}
