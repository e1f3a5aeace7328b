import type { Artwork } from '../../../shared/artwork'
import { cropWithin, getTargetDimensions, hasOnlyLargestCentredCrop } from '../../../shared/frameMatting'
import type { ArtworkRecipe, FramedFile, MatSettings, Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import {
  adaptAdjustmentToOrientation,
  isUnchangedFill,
  type ImageAdjustment,
  resolveAdjustment,
} from './adjustment'
import { readInitialMat } from './mat/readInitialMat'
import {
  attachArtworkRecipe,
  editableRecipeOf,
  fileAsPartOfOriginal,
  pictureAreaInFramedFile,
} from './pictureRecipes'
import { savePictureToTempFile } from './savePictureToTempFile'
import { initialCropChoices } from './crop/cropChoices'

export interface PanelFile {
  /** The path of a temp file in the size of the TV's panel. */
  filePath: string
  /**
   * The artwork's record, with the recipe from which this file can be rendered again. Its `pictureArea` says where the
   * picture lies in this file.
   */
  artwork: Artwork
  /**
   * The mat that was drawn around the picture in this file. Null if there is none. A collage's own mat doesn't count,
   * because it is a part of the collage.
   */
  mat: MatSettings | null
}

/**
 * Renders a picture for a TV's panel, framed as the user has chosen. If the user has framed it for the other
 * orientation, the crop and the mat are adapted.
 */
export async function makeAdjustedPanelFile(
  image: Artwork,
  chosen: ImageAdjustment,
  orientationMode: Orientation,
): Promise<PanelFile> {
  const file = await savePictureToTempFile(image)
  const isTurned = chosen.orientationMode && chosen.orientationMode !== orientationMode
  const panel = getTargetDimensions(orientationMode)
  const size = isTurned && (await hostBridge.image.getDimensions(file).catch(() => panel))
  const adjustment = size ? adaptAdjustmentToOrientation(chosen, orientationMode, size) : chosen
  const { matOn, background } = resolveAdjustment(adjustment)
  const mat = matOn ? adjustment.matSettings : null
  const { cropPct } = adjustment
  const framing = { orientationMode, matSettings: mat, background }
  const original = await withOriginalSize(image, file)
  const framed = attachArtworkRecipe(image, { ...framing, cropSelection: cropPct })
  const { path } = await frameAndDeleteTempFile(file, framed, { orientationMode })
  // Other computers make the picture from its original, so the recipe in its record needs the crop of the original.
  const cropSelection = cropPct && cropWithin(fileAsPartOfOriginal(image), cropPct)
  const artwork = attachArtworkRecipe(original, { ...framing, cropSelection })
  const hasDefaultFraming = !image.localPath && isUnchangedFill(adjustment)
  return { filePath: path, mat, artwork: recordOfFramedFile(artwork, hasDefaultFraming) }
}

/**
 * Renders a picture for a TV's panel if the user hasn't chosen how to frame it now. A catalogue picture that was framed
 * earlier looks the same again. But a crop for the other orientation doesn't fit, so only the mat is kept then. Any
 * other picture gets the user's default mat. Without a mat, the middle of the picture is cropped to fill the screen.
 * Don't pass a collage, because it already contains its mat.
 */
export async function makeAutoFramedPanelFile(
  image: Artwork,
  orientationMode: Orientation,
): Promise<PanelFile> {
  const { choices, needsSavedMat } = initialCropChoices({ image, orientationMode }, null)
  const matSettings = needsSavedMat ? await readInitialMat(orientationMode) : choices.matSettings
  const earlier = earlierCropFor(orientationMode, image)
  const file = await savePictureToTempFile(image)
  if (matSettings.enabled || earlier) {
    const artwork = attachArtworkRecipe(await withOriginalSize(image, file), {
      orientationMode,
      matSettings,
      ...earlier,
    })
    const { path } = await frameAndDeleteTempFile(file, artwork, { orientationMode })
    return {
      filePath: path,
      mat: matSettings.enabled ? matSettings : null,
      artwork: recordOfFramedFile(artwork),
    }
  }
  const { path, cropPct } = await frameAndDeleteTempFile(file, null, { orientationMode, isCentred: true })
  const artwork = attachArtworkRecipe(image, { orientationMode, cropSelection: cropPct })
  return { filePath: path, mat: null, artwork: recordOfFramedFile(artwork, true) }
}

/**
 * The crop that the user has chosen for this picture earlier. Null if the crop was made for the other orientation, or
 * if it is the default crop.
 */
function earlierCropFor(orientationMode: Orientation, image: Artwork) {
  const recipe = editableRecipeOf(image)
  if (!recipe?.cropPct || recipe.orientationMode !== orientationMode || hasOnlyLargestCentredCrop(recipe)) {
    return null
  }
  return { cropSelection: recipe.cropPct, background: recipe.background }
}

/**
 * Adds the original's size to a record that has none. The saved picture's record needs it to say where the picture lies
 * in its mat.
 */
async function withOriginalSize(image: Artwork, file: string): Promise<Artwork> {
  if (image.width && image.height) return image
  const size = await hostBridge.image.getDimensions(file).catch(() => null)
  const { widthPct, heightPct } = fileAsPartOfOriginal(image)
  return size ? { ...image, width: size.width / widthPct, height: size.height / heightPct } : image
}

/** Makes the file for the panel, and deletes the given one. The recipe of `framed` says how the picture is framed. */
const frameAndDeleteTempFile = (
  tempFile: string,
  framed: Artwork | null,
  options: Parameters<typeof hostBridge.image.frameForPanel>[2],
): Promise<FramedFile> =>
  hostBridge.image.frameForPanel(tempFile, (framed?.recipe as ArtworkRecipe | null) ?? null, options)

const recordOfFramedFile = (artwork: Artwork, defaultFraming?: boolean): Artwork => ({
  ...artwork,
  pictureArea: pictureAreaInFramedFile(artwork),
  ...(artwork.recipe && defaultFraming !== undefined && { defaultFraming }),
})
