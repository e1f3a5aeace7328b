import type { Artwork } from '../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe, toUncroppedOriginalIfOnline } from '../../../shared/collageLayouts'
import { hasOnlyLargestCentredCrop } from '../../../shared/frameMatting'

/**
 * Returns the whole catalogue picture of a library file that Orvella has cropped for one TV. Null if the user has chosen
 * the crop, or if the whole picture can't be downloaded in a size for TVs.
 */
export function findUncroppedOriginal(artwork: Artwork): Artwork | null {
  const { recipe } = artwork
  if (recipe && (isCollageRecipe(recipe) || !hasOnlyLargestCentredCrop(recipe))) return null
  const original = toUncroppedOriginalIfOnline(artwork)
  return original !== artwork && urlLargeEnoughForTv(original) ? original : null
}
