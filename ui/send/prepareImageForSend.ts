import type { Artwork } from '../../shared/artwork'
import { sentUrlOf } from '../../shared/artworkReaders'
import type { Orientation, Size } from '../../shared/bridge/pictures'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { hostBridge } from '../bridge'
import { deleteTemporaryPicture } from './temporaryPictures'

export interface PreparingStep {
  currentStep: string
  currentImage: 1
  totalImages: 1
}

const tvSizes: Record<Orientation, Size> = {
  landscape: { width: 3840, height: 2160 },
  portrait: { width: 2160, height: 3840 },
}

/** Makes the file that a TV gets. It lies in the temporary folder and is the caller's to delete. */
export async function prepareImageForSend(
  image: Artwork,
  orientation: Orientation,
  onStep: (step: PreparingStep) => void,
): Promise<string> {
  const tell = (currentStep: string) => onStep({ currentStep, currentImage: 1, totalImages: 1 })
  const source = await originalOf(image, tell)
  tell('Resizing for your Frame...')
  try {
    return await hostBridge.image.resize(source, tvSizes[orientation])
  } catch (error) {
    // Only a finished resize takes its source with it.
    void deleteTemporaryPicture(source)
    throw error
  }
}

function originalOf(image: Artwork, tell: (step: string) => void): Promise<string> {
  if (image.isLocal) {
    tell('Preparing image...')
    return hostBridge.file.copyToTemp(image.localPath ?? '')
  }
  if (isCollageRecipe(image.recipe)) {
    tell('Building collage...')
    return hostBridge.image.renderCollageRecipe(image.recipe)
  }
  tell('Downloading image...')
  return hostBridge.image.downloadOriginal(sentUrlOf(image) ?? '')
}
