import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { hostBridge } from '../../bridge'
import { resolveAdjustment, type ImageAdjustment } from '../framing/adjustment'
import { FULL_CROP, coversPicture } from '../framing/cropShapes'
import { makeAdjustedPanelFile, makeAutoFramedPanelFile, type PanelFile } from '../framing/framedPanelFiles'
import { editableRecipeOf } from '../framing/pictureRecipes'
import { readFileOrientation } from '../framing/readFileOrientation'
import { savePictureToTempFile } from '../framing/savePictureToTempFile'

/**
 * How a picture is framed:
 *
 * - An adjustment: as the user has chosen in the crop dialog.
 * - `automatic`: with the user's usual mat, or cropped to fill the screen.
 * - `fitted`: cropped to fill the screen. But a collage keeps its own mat. A file of the library stays unchanged if it
 *   has the size of the TV's panel, or if its mat can't be removed. A catalogue picture without such a file keeps an
 *   earlier mat, and also an earlier crop if that was made for the same orientation.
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
  const orientation = chosenOrientation ?? (await readFileOrientation(image.localPath!))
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

async function fitToScreen(image: Artwork, orientation: Orientation, onStep: OnStep): Promise<PanelFile> {
  onStep(isCollageRecipe(image.recipe) ? 'build' : 'fit')
  const file = await savePictureToTempFile(image)
  const filePath = await hostBridge.image.fitToTv(file, image, orientation)
  const isMatLeftOut = filePath !== file && image.pictureArea
  const artwork: Artwork = isMatLeftOut ? { ...image, pictureArea: null, processingMode: 'crop' } : image
  return { filePath, artwork, mat: null }
}
