import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { getCollectionDisplayImages } from '../../collections/collectionDisplayImages'
import { appStore } from '../../window/store/appStore'
import { deleteTemporaryPicture } from '../sending/temporaryPictures'
import type { Collage } from './collage'
import { recipeOf, renderEditorCollage } from './renderCollage'

/**
 * Returns a function that replaces a saved collage by its new version. It adds the new version before it removes the old
 * one, so that nothing is lost. If the removal fails, calling the function again doesn't add a second copy. The function
 * returns the new entry, or null if the collection doesn't list it yet.
 */
export function replaceSavedCollage(collectionId: string, image: Artwork) {
  let outdated = [image]
  let addedKey: string | null = null

  return async (
    shown: Pick<Collage, 'settings' | 'slots'>,
    orientation: Orientation,
    tell: (step: string) => void,
  ): Promise<Artwork | null> => {
    const { addImageThunk, removeImageThunk } = appStore.getActions().userCollections
    const { variantKey } = recipeOf(shown, orientation)

    if (variantKey === null || variantKey !== addedKey) {
      const earlier = addedKey && findByKey(collectionId, addedKey, outdated)
      const { imagePath, artwork } = await renderEditorCollage(shown, orientation, tell)
      tell('Updating collection...')
      try {
        await addImageThunk({ collectionId, imageData: artwork })
      } finally {
        void deleteTemporaryPicture(imagePath)
      }
      if (earlier) outdated.push(earlier)
      addedKey = variantKey
    }
    tell('Updating collection...')
    while (outdated[0]) {
      const [imageData] = outdated
      // The account identifies a collage by its key. If the old entry has the key of the new version, both are the same
      // entry, so it must stay.
      const isStillRight = !imageData.assetId && imageData.variantKey === variantKey
      if (imageData.id && !isStillRight)
        await removeImageThunk({ collectionId, imageId: imageData.id, imageData })
      outdated = outdated.slice(1)
    }
    return (variantKey && findByKey(collectionId, variantKey, [])) || null
  }
}

/** Finds the entry that an earlier attempt has added. */
const findByKey = (collectionId: string, key: string, others: readonly Artwork[]) =>
  getCollectionDisplayImages(
    appStore.getState().userCollections.collections.find(({ id }) => id === collectionId),
  ).find((image) => image.variantKey === key && !others.some(({ id }) => id === image.id))
