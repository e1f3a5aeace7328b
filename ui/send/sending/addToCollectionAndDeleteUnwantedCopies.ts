import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { reloadCollections } from '../../collections/reloadCollections'
import { hasCataloguePicture } from '../../collections/hasCataloguePicture'
import type { UserCollection } from '../../collections/userCollection'
import { appStore } from '../../appStore'
import { fixableReasonOr } from '../../window/toUserMessage'
import { deleteUnwantedLocalCopies } from './localCopies'

export type ChosenCollection = Pick<UserCollection, 'id' | 'name'>

/** Pictures are added one after another. Otherwise, two sends of the same picture could both add it. */
const additions = new SerialQueue()

/**
 * Adds saved pictures to the collection that the user has chosen, or to no collection if `collection` is null. Then
 * deletes the local copies that the user doesn't want to keep. If the pictures couldn't be added, shows an error
 * message and returns false.
 */
export async function addToCollectionAndDeleteUnwantedCopies(
  savedPictures: readonly Artwork[],
  collection: ChosenCollection | null,
): Promise<boolean> {
  if (savedPictures.length === 0) return true
  try {
    if (collection) await additions.run(() => add(savedPictures, collection.id))
  } catch (error) {
    console.error('Failed to add saved images to their collection:', error)
    const { name } = collection!
    const [one, several] = [
      `Image saved, but couldn't be added to ${name}`,
      `Saved images could not be added to ${name}`,
    ]
    toast.error(fixableReasonOr(error, savedPictures.length === 1 ? one : several))
    return false
  } finally {
    void reloadCollections()
  }
  await deleteUnwantedLocalCopies(savedPictures)
  return true
}

/**
 * Adds the pictures to the collection, without catalogue pictures that it has already. It may have them because they
 * were sent to another TV before. The user's own photos are always added.
 */
async function add(savedPictures: readonly Artwork[], collectionId: string): Promise<void> {
  const findMissing = () => {
    const collection = appStore.getState().userCollections.collections.find(({ id }) => id === collectionId)
    return savedPictures.filter((picture) => !collection || !hasCataloguePicture(collection, picture))
  }
  // If some pictures seem to be in the collection already, reloads the collections, because another device may have
  // removed these pictures.
  if (findMissing().length < savedPictures.length) await reloadCollections()
  const imagesArray = findMissing()
  if (imagesArray.length === 0) return
  await appStore.getActions().userCollections.addImagesBulkThunk({ collectionId, imagesArray })
}
