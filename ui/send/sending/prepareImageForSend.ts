import type { Artwork } from '../../../shared/artwork'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { urlLargeEnoughForTv } from '../../../shared/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import { hostBridge } from '../../bridge'
import { fetchToTempFile, resizeToScreen } from '../framing/renderSteps'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

interface PreparingStep {
  phase: 'fetching' | 'fitting'
  currentStep: string
}

/**
 * Fits a picture to the size of a TV's screen, without asking the user how to crop it. Returns the path of a temp file,
 * which the caller deletes.
 */
export async function prepareImageForSend(
  image: Artwork,
  orientation: Orientation,
  onStep: (step: PreparingStep) => void,
): Promise<string> {
  const screen = getTargetDimensions(orientation)
  onStep({ phase: 'fetching', currentStep: fetchingStep(image) })
  const file = await fetchToTempFile(image)
  const size = image.isManagedLocalAsset ? await sizeOf(file) : null
  const hasOtherOrientation = size !== null && size.height > size.width !== screen.height > screen.width
  const hasMat = containsMat(image)
  // A library file that already has the size of the panel is sent unchanged. If its bytes changed, the host wouldn't
  // recognise that the TV already has the file, for example from a sync.
  if (size && isFinished(file, size) && (!hasOtherOrientation || hasMat)) return file

  const uncropped = hasOtherOrientation && !hasMat ? await fetchFromCatalogue(image) : null
  if (uncropped) void deleteTempPictureOnceHidden(file)
  onStep({ phase: 'fitting', currentStep: 'Resizing for your Frame...' })
  return resizeToScreen(uncropped ?? file, screen)
}

const fetchingStep = ({ isLocal, recipe }: Artwork) =>
  isLocal ? 'Preparing image...' : isCollageRecipe(recipe) ? 'Building collage...' : 'Downloading image...'

const sizeOf = (file: string): Promise<Size | null> => hostBridge.image.getDimensions(file).catch(() => null)

/** Whether the file is a JPEG with the size of a TV's panel, in either orientation. */
function isFinished(file: string, { width, height }: Size): boolean {
  const panel = getTargetDimensions(height > width ? 'portrait' : 'landscape')
  return /\.jpe?g$/i.test(file) && width === panel.width && height === panel.height
}

/**
 * Downloads the catalogue picture that a library file was cropped from. Null for the user's own photos, and if the
 * download fails.
 */
async function fetchFromCatalogue({ originalRemoteEntry: entry }: Artwork): Promise<string | null> {
  const urls = entry?.urls
  return urlLargeEnoughForTv({ urls }) ? fetchToTempFile({ urls }).catch(() => null) : null
}

/** Whether the file contains a mat. A crop for another orientation would cut off parts of the mat. */
const containsMat = ({ processingMode }: Artwork) =>
  processingMode === 'custom-mat' || processingMode === 'collage'
