import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import { hostBridge } from '../../bridge'
import { fetchOriginal, resizeToScreen } from '../framing/pictureSteps'

export interface PreparingStep {
  currentStep: string
  currentImage: 1
  totalImages: 1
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
  return resizeToScreen(source, getTargetDimensions(orientation))
}

function originalOf(image: Artwork, tell: (step: string) => void): Promise<string> {
  if (!image.isLocal && isCollageRecipe(image.recipe)) {
    tell('Building collage...')
    return hostBridge.image.renderCollageRecipe(image.recipe)
  }
  tell(image.isLocal ? 'Preparing image...' : 'Downloading image...')
  return fetchOriginal(image)
}
