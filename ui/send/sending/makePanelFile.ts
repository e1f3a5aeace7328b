import type { Artwork } from '../../../shared/artwork'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { urlLargeEnoughForTv } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { getTargetDimensions } from '../../../shared/frameMatting'
import { hostBridge } from '../../bridge'
import { resolveAdjustment, type ImageAdjustment } from '../framing/adjustment'
import { FULL_CROP, coversPicture } from '../framing/cropShapes'
import { makeAdjustedPanelFile, makeAutoFramedPanelFile, type PanelFile } from '../framing/framedPanelFiles'
import { editableRecipeOf } from '../framing/pictureRecipes'
import { savePictureToTempFile } from '../framing/savePictureToTempFile'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

/**
 * How a picture is framed:
 *
 * - An adjustment: as the user has chosen in the crop dialog.
 * - `automatic`: with the user's usual mat, or cropped to fill the screen.
 * - `fitted`: without a new mat. A catalogue picture that was framed on another computer keeps its mat and crop. A file
 *   of the library that has the size of a panel stays unchanged.
 * - `finished`: the picture's file is a temp file that is framed already. `deliver` deletes this file.
 */
export type PictureFraming = ImageAdjustment | 'automatic' | 'fitted' | 'finished'

type OnStep = (step: 'build' | 'fit') => void

/**
 * Makes the file for a TV's panel. The caller must delete this file. If `chosenOrientation` is null, the picture keeps
 * the orientation of its file on this computer. `onStep` is called when the next step begins.
 */
export async function makePanelFile(
  image: Artwork,
  chosen: PictureFraming,
  chosenOrientation: Orientation | null,
  onStep: OnStep,
): Promise<PanelFile> {
  const orientation = chosenOrientation ?? orientationOf(await sizeOf(image.localPath!))
  const framing = keepsSavedMat(image, chosen) ? 'fitted' : chosen
  if (framing === 'finished') return { filePath: image.localPath!, artwork: image, mat: null }
  if (typeof framing === 'object') return makeAdjustedPanelFile(image, framing, orientation)
  // A collage already contains its mat.
  if (editableRecipeOf(image) || (framing === 'automatic' && !isCollageRecipe(image.recipe))) {
    return makeAutoFramedPanelFile(image, orientation)
  }
  return fitToScreen(image, orientation, onStep)
}

/** Whether the picture is a file of the library with a mat that the user hasn't changed. */
function keepsSavedMat({ localPath, pictureArea }: Artwork, framing: PictureFraming): boolean {
  if (!localPath || !pictureArea) return false
  if (typeof framing !== 'object') return framing === 'automatic'
  return !resolveAdjustment(framing).framed && coversPicture(framing.cropPct ?? FULL_CROP)
}

async function fitToScreen(image: Artwork, orientationMode: Orientation, onStep: OnStep): Promise<PanelFile> {
  const asFile = (filePath: string, artwork = image) => ({ filePath, artwork, mat: null })
  const isCollage = isCollageRecipe(image.recipe)
  if (!image.localPath && isCollage) onStep('build')
  const file = await savePictureToTempFile(image)
  const size = image.assetId || isCollage ? await sizeOf(file) : null
  const hasOtherOrientation = size !== null && orientationOf(size) !== orientationMode
  if (isCollage && hasOtherOrientation) {
    onStep('build')
    return asFile(await hostBridge.image.rearrangeCollage(file, image, orientationMode))
  }
  const mustStay = containsMat(image) && !image.pictureArea
  // A collage, or a library file that already has the size of the panel, is sent unchanged. If its bytes changed, the
  // host wouldn't recognise that the TV already has the file, for example from a sync.
  if (size && isFinished(file, size) && (!hasOtherOrientation || mustStay)) return asFile(file)

  const uncropped = hasOtherOrientation && !mustStay && !isCollage ? await fetchFromCatalogue(image) : null
  if (uncropped) void deleteTempPictureOnceHidden(file)
  onStep('fit')
  const pictureArea = hasOtherOrientation && !uncropped ? image.pictureArea : null
  const options = { orientationMode, pictureArea }
  const { path } = await hostBridge.image.frameForPanel(uncropped ?? file, null, options)
  const isMatLeftOut = hasOtherOrientation && image.pictureArea
  return asFile(path, isMatLeftOut ? { ...image, pictureArea: null, processingMode: 'crop' } : image)
}

const sizeOf = (file: string): Promise<Size | null> => hostBridge.image.getDimensions(file).catch(() => null)

const orientationOf = (size: Size | null): Orientation =>
  size && size.height > size.width ? 'portrait' : 'landscape'

/** Whether the file is a JPEG with the size of a TV's panel, in either orientation. */
function isFinished(file: string, size: Size): boolean {
  const { width, height } = size
  const panel = getTargetDimensions(orientationOf(size))
  return /\.jpe?g$/i.test(file) && width === panel.width && height === panel.height
}

/**
 * Downloads the catalogue picture that a library file was cropped from. Null for the user's own photos, and if the
 * download fails.
 */
async function fetchFromCatalogue({ originalRemoteEntry: entry }: Artwork): Promise<string | null> {
  const urls = entry?.urls
  return urlLargeEnoughForTv({ urls }) ? savePictureToTempFile({ urls }).catch(() => null) : null
}

/** Whether the file contains a mat. A crop for another orientation would cut off parts of the mat. */
const containsMat = ({ processingMode }: Artwork) =>
  processingMode === 'custom-mat' || processingMode === 'collage'
