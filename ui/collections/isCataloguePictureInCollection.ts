import type { Artwork } from '../../shared/artwork'
import { isSameOriginal } from '../../shared/sameOriginal'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { accountRowsOf, type UserCollection } from './userCollection'

/**
 * Whether a collection already has this picture from a catalogue. The same picture with another crop or mat counts as
 * another picture, unless the crop only fits the picture to a screen.
 */
export function isCataloguePictureInCollection(collection: UserCollection, image: Artwork): boolean {
  return [...accountRowsOf(collection), ...(collection.localArtifacts ?? [])].some(
    (one) => isSameOriginal(one.original, image.original) && framingOf(one) === framingOf(image),
  )
}

const framingOf = ({ recipe, variantKey }: Artwork) => (isOnlyFitted(recipe) ? '' : variantKey || '')

/** Whether a recipe only crops the picture to the shape of a screen, at the centre. */
function isOnlyFitted(recipe: Artwork['recipe']): boolean {
  if (!recipe || isCollageRecipe(recipe) || recipe.mat?.enabled || recipe.background || !recipe.cropPct) {
    return false
  }
  const { xPct, yPct, widthPct, heightPct } = recipe.cropPct
  const isCentred = [2 * xPct + widthPct, 2 * yPct + heightPct].every((sum) => Math.abs(sum - 1) < 0.002)
  return isCentred && Math.max(widthPct, heightPct) > 0.998
}
