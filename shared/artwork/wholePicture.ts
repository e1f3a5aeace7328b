import type { Artwork } from '../artwork'
import { isCollageRecipe, toUncroppedOriginalIfOnline } from '../collageLayouts'
import { hasOnlyLargestCentredCrop } from '../frameMatting'
import { urlLargeEnoughForTv } from './artworkReaders'

/**
 * Returns the whole catalogue picture from which a file of the library was made. If the file was made for a landscape
 * TV, a portrait TV gets the whole picture instead, and the other way round. The user's own crop or mat doesn't change
 * this, because the TV would show only a blurry strip of the crop, or a part of the mat. Null for other pictures, and
 * if the whole picture can't be downloaded in a size for TVs.
 */
export function findWholePicture(file: Artwork): Artwork | null {
  const original = toUncroppedOriginalIfOnline(file)
  return original !== file && urlLargeEnoughForTv(original) ? original : null
}

/** Whether the user has chosen the picture's crop, mat or layout. False if Orvella has cropped it to fill a TV. */
export const isFramedByUser = ({ recipe }: Pick<Artwork, 'recipe'>): boolean =>
  Boolean(recipe) && (isCollageRecipe(recipe) || !hasOnlyLargestCentredCrop(recipe!))
