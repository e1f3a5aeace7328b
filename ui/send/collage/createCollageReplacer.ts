import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { replaceArtworkInAutomations } from '../../automations/replaceArtworkInAutomations'
import { getCollectionDisplayImages } from '../../collections/collectionDisplayImages'
import { appStore } from '../../appStore'
import { deleteTempPictureOnceHidden } from '../sending/deleteTempPictureOnceHidden'
import type { Collage } from './collage'
import { collageRecipeAndKey, renderEditorCollage } from './renderCollage'

/**
 * The new version of each replaced collage. The window's history can contain several editors with the same collage.
 * When one of the editors has saved a new version, the other editors find that version here.
 */
const newVersions = new Map<string, Artwork>()

/**
 * Returns a function that replaces a saved collage by its new version, in the collection and in automations. First adds
 * the new version and then removes the old one, so that nothing is lost. If the removal fails, a second call doesn't
 * add another copy. The function returns the new version's entry in the collection, or null if the collection doesn't
 * list this entry yet.
 */
export function createCollageReplacer(collectionId: string, image: Artwork) {
  let outdated = [image]
  const removed: Artwork[] = []
  let addedKey: string | null = null
  const versionKey = ({ id }: Artwork) => `${collectionId} ${id}`
  const latestVersion = (image: Artwork): Artwork => {
    const next = newVersions.get(versionKey(image))
    return next ? latestVersion(next) : image
  }

  return async (
    shown: Pick<Collage, 'settings' | 'slots'>,
    orientation: Orientation,
    tell: (step: string) => void,
  ): Promise<Artwork | null> => {
    const { addImageThunk, removeImageThunk } = appStore.getActions().userCollections
    const { variantKey } = collageRecipeAndKey(shown, orientation)

    if (variantKey === null || variantKey !== addedKey) {
      const earlier = addedKey && findByKey(collectionId, addedKey, outdated)
      const { imagePath, artwork } = await renderEditorCollage(shown, orientation, tell)
      tell('Updating collection...')
      try {
        await addImageThunk({ collectionId, imageData: artwork })
      } finally {
        void deleteTempPictureOnceHidden(imagePath)
      }
      if (earlier) outdated.push(earlier)
      addedKey = variantKey
    }
    tell('Updating collection...')
    while (outdated[0]) {
      const imageData = latestVersion(outdated[0])
      // An old entry without a file is only a row on the account. The account finds the row of a collage by its key. If
      // the new version has the same key, it uses the same row, so the row must stay.
      const isStillRight = !imageData.assetId && imageData.variantKey === variantKey
      if (imageData.id && !isStillRight) await removeImageThunk({ collectionId, image: imageData })
      removed.push(imageData)
      outdated = outdated.slice(1)
    }
    const added = variantKey && findByKey(collectionId, variantKey, [])
    if (!added) return null
    for (const old of removed) {
      newVersions.set(versionKey(old), added)
      replaceArtworkInAutomations(collectionId, old, added).catch((error: unknown) =>
        console.error("Automations couldn't follow the new version of a collage:", error),
      )
    }
    // If the user has changed the collage back to an earlier version, the new entry can have that version's id. Without
    // this line, `latestVersion` would then go from one version to the other forever.
    newVersions.delete(versionKey(added))
    return added
  }
}

/** Finds the collection's entry with this key. Ignores the entries in `others`, which are about to be removed. */
const findByKey = (collectionId: string, key: string, others: readonly Artwork[]) =>
  getCollectionDisplayImages(
    appStore.getState().userCollections.collections.find(({ id }) => id === collectionId),
  ).find((image) => image.variantKey === key && !others.some(({ id }) => id === image.id))
