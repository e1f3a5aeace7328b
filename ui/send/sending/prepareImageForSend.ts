import type { Artwork } from '../../../shared/artwork'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import { hostBridge } from '../../bridge'
import { fetchOriginal, resizeToScreen } from '../framing/pictureSteps'

interface PreparingStep {
  phase: 'fetching' | 'fitting'
  currentStep: string
}

/** Makes the file that a TV gets. It lies in the temporary folder and is the caller's to delete. */
export async function prepareImageForSend(
  image: Artwork,
  orientation: Orientation,
  onStep: (step: PreparingStep) => void,
): Promise<string> {
  const screen = getTargetDimensions(orientation)
  onStep({ phase: 'fetching', currentStep: fetchingStep(image) })
  const source = await fetchOriginal(image)
  if (image.isManagedLocalAsset && (await isMadeFor(screen, source, holdsMat(image)))) return source
  onStep({ phase: 'fitting', currentStep: 'Resizing for your Frame...' })
  return resizeToScreen(source, screen)
}

const fetchingStep = ({ isLocal, recipe }: Artwork) =>
  isLocal ? 'Preparing image...' : isCollageRecipe(recipe) ? 'Building collage...' : 'Downloading image...'

/** The library's own files go as they are, as in a sync: encoded anew, a TV would take one for another picture. */
async function isMadeFor({ width, height }: Size, file: string, mayLieOtherwise: boolean): Promise<boolean> {
  if (!/\.jpe?g$/i.test(file)) return false
  const size = await hostBridge.image.getDimensions(file).catch(() => null)
  const has = (across: number, down: number) => size?.width === across && size.height === down
  return has(width, height) || (mayLieOtherwise && has(height, width))
}

/** It would be cut through its mat to fill a TV that hangs the other way. */
const holdsMat = ({ processingMode }: Artwork) =>
  processingMode === 'custom-mat' || processingMode === 'collage'
