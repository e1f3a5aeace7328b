import type { Artwork } from '../../../shared/artwork'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { sentUrlOf } from '../../../shared/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import { hostBridge } from '../../bridge'
import { fetchOriginal, resizeToScreen } from '../framing/pictureSteps'
import { deleteTemporaryPicture } from './temporaryPictures'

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
  const file = await fetchOriginal(image)
  const size = image.isManagedLocalAsset ? await sizeOf(file) : null
  const liesOtherwise = size !== null && size.height > size.width !== screen.height > screen.width
  const staysWhole = holdsMat(image)
  // The library's own files go as they are, as in a sync: encoded anew, a TV would take one for another picture.
  if (size && isFinished(file, size) && (!liesOtherwise || staysWhole)) return file

  const uncut = liesOtherwise && !staysWhole ? await fetchFromCatalogue(image) : null
  if (uncut) void deleteTemporaryPicture(file)
  onStep({ phase: 'fitting', currentStep: 'Resizing for your Frame...' })
  return resizeToScreen(uncut ?? file, screen)
}

const fetchingStep = ({ isLocal, recipe }: Artwork) =>
  isLocal ? 'Preparing image...' : isCollageRecipe(recipe) ? 'Building collage...' : 'Downloading image...'

const sizeOf = (file: string): Promise<Size | null> => hostBridge.image.getDimensions(file).catch(() => null)

/** Made for a TV's panel, however that hangs. */
function isFinished(file: string, { width, height }: Size): boolean {
  const panel = getTargetDimensions(height > width ? 'portrait' : 'landscape')
  return /\.jpe?g$/i.test(file) && width === panel.width && height === panel.height
}

/**
 * The picture that a file of the library was cut from. Null for the user's own photos, and while the catalogue doesn't
 * answer.
 */
async function fetchFromCatalogue({ originalRemoteEntry: entry }: Artwork): Promise<string | null> {
  const urls = entry?.urls
  return sentUrlOf({ urls }) ? fetchOriginal({ urls }).catch(() => null) : null
}

/** It would be cut through its mat to fill a TV that hangs the other way. */
const holdsMat = ({ processingMode }: Artwork) =>
  processingMode === 'custom-mat' || processingMode === 'collage'
