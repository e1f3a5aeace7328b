import type { Artwork } from '../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { hostBridge } from '../../bridge'

/**
 * Copies, downloads or renders the picture into a temp file, and returns the path of that file. Never returns the path
 * of the user's own file, because the next step deletes the returned file.
 */
export async function savePictureToTempFile(
  image: Pick<Artwork, 'localPath' | 'recipe' | 'urls'>,
): Promise<string> {
  if (image.localPath) return hostBridge.file.copyToTemp(image.localPath)
  // A collage is rendered from its recipe. If the collage comes from another computer, its address only leads to a
  // small preview.
  if (isCollageRecipe(image.recipe)) return hostBridge.image.renderCollageRecipe(image.recipe)
  const address = urlLargeEnoughForTv(image)
  if (!address) throw new Error('This image has no downloadable source.')
  return hostBridge.image.downloadOriginal(address)
}
