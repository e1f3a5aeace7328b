import type { Artwork } from '../../shared/artwork'
import { isSameOriginal } from '../../shared/artwork/sameOriginal'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { hasOnlyLargestCentredCrop } from '../../shared/frameMatting'
import { type UserCollection } from './userCollection'

/**
 * Whether a collection already has this picture from a catalogue. The same picture with another crop or mat counts as
 * another picture, unless the crop only fits the picture to a screen.
 */
export function isCataloguePictureInCollection(collection: UserCollection, image: Artwork): boolean {
  return [...collection.remoteImages, ...(collection.localArtifacts ?? [])].some(
    (one) => isSameOriginal(one.original, image.original) && framingOf(one) === framingOf(image),
  )
}

const framingOf = ({ recipe, variantKey }: Artwork) =>
  recipe && !isCollageRecipe(recipe) && hasOnlyLargestCentredCrop(recipe) ? '' : variantKey || ''
