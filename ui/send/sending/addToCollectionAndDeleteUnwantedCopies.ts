import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { hostBridge } from '../../bridge'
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
 * Adds the pictures to the collection, without those that it has already. It may have them because they were sent to
 * another TV before, or because the user repeats an import that was cancelled or has failed.
 */
async function add(savedPictures: readonly Artwork[], collectionId: string): Promise<void> {
  const findMissing = async () => {
    const collection = appStore.getState().userCollections.collections.find(({ id }) => id === collectionId)
    if (!collection) return [...savedPictures]
    const arePresent = await Promise.all(
      savedPictures.map(
        (picture) => hasCataloguePicture(collection, picture) || hasFile(collection, picture),
      ),
    )
    return savedPictures.filter((_, index) => !arePresent[index])
  }
  // If some pictures seem to be in the collection already, reloads the collections, because another device may have
  // removed these pictures.
  if ((await findMissing()).length < savedPictures.length) await reloadCollections()
  const imagesArray = await findMissing()
  if (imagesArray.length === 0) return
  const { addImagesBulkThunk } = appStore.getActions().userCollections
  const { errors } = await addImagesBulkThunk({ collectionId, imagesArray })
  // The account can refuse some pictures and accept the others.
  if (errors > 0) throw new Error(`The account refused ${errors} of ${imagesArray.length} pictures`)
}

/**
 * Whether the collection has a readable file with the same content. The user's own photos have no catalogue id by which
 * they could be recognised.
 */
async function hasFile({ localArtifacts }: UserCollection, { fileHash }: Artwork): Promise<boolean> {
  const path = fileHash && localArtifacts.find((one) => one.fileHash === fileHash)?.localPath
  if (!path) return false
  return hostBridge.image.getDimensions(path).then(
    () => true,
    () => false,
  )
}
