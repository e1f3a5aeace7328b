import type { Artwork } from '../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../shared/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { computeCoverCropPct, resolveCropPctToPixels } from '../../../shared/frameMatting'
import type { CropPct, FrameRenderOptions, Size } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { cropPctToCropData } from './pictureRecipes'

/**
 * Copies, downloads or renders the picture into a temp file, and returns the path of that file. Never returns the path
 * of the user's own file, because the next step deletes the returned file.
 */
export async function fetchToTempFile(
  image: Pick<Artwork, 'isLocal' | 'localPath' | 'recipe' | 'urls'>,
): Promise<string> {
  if (image.isLocal && image.localPath) return hostBridge.file.copyToTemp(image.localPath)
  // A collage is rendered from its recipe. If the collage comes from another computer, its address only leads to a
  // small preview.
  if (isCollageRecipe(image.recipe)) return hostBridge.image.renderCollageRecipe(image.recipe)
  const address = urlLargeEnoughForTv(image)
  if (!address) throw new Error('This image has no downloadable source.')
  return hostBridge.image.downloadOriginal(address)
}

/**
 * Runs a step for which the host makes a new file from `tempFile`. The host deletes `tempFile` if the step succeeds. If
 * the step fails, this function deletes it.
 */
async function deleteSourceOnFailure<T>(tempFile: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step()
  } catch (error) {
    await hostBridge.file.deleteTemp(tempFile).catch(() => false)
    throw error
  }
}

async function sizeOf(tempFile: string): Promise<Size> {
  const size = await hostBridge.image.getDimensions(tempFile)
  if (!size?.width || !size.height) throw new Error('Could not determine image dimensions')
  return size
}

/** Makes a cropped temp file, and deletes the given one. */
export const cropPicture = (tempFile: string, cropPct: CropPct): Promise<string> =>
  deleteSourceOnFailure(tempFile, async () =>
    hostBridge.image.crop(tempFile, cropPctToCropData(cropPct, await sizeOf(tempFile))),
  )

/** Makes a temp file that is cropped and resized to fill the screen, and deletes the given one. */
export const cropToScreen = async (tempFile: string, cropPct: CropPct, screen: Size): Promise<string> =>
  resizeToScreen(await cropPicture(tempFile, cropPct), screen)

/** Makes a temp file in the size of the screen, and deletes the given one. */
export const resizeToScreen = (tempFile: string, screen: Size) =>
  deleteSourceOnFailure(tempFile, () => hostBridge.image.resize(tempFile, screen))

/**
 * Makes a temp file that shows the picture with its mat or background, and deletes the given file. Without a crop, the
 * host chooses the part of the picture that fills the mat's opening.
 */
export const renderInFrame = (
  tempFile: string,
  cropPct: CropPct | null,
  options: Omit<FrameRenderOptions, 'cropData'>,
): Promise<string> =>
  deleteSourceOnFailure(tempFile, async () => {
    const cropData = cropPct && cropPctToCropData(cropPct, await sizeOf(tempFile))
    return hostBridge.image.renderForFrame(tempFile, { ...options, ...(cropData && { cropData }) })
  })

/**
 * Makes a temp file in which the middle of the picture fills the screen, and deletes the given file. The crop depends
 * only on the sizes of the picture and the screen, so every device computes the same crop.
 */
export const autoCropAndResize = (tempFile: string, screen: Size) =>
  deleteSourceOnFailure(tempFile, async () => {
    const { width, height } = await sizeOf(tempFile)
    const cropPct = computeCoverCropPct(width, height, screen.width, screen.height)
    const pixels = resolveCropPctToPixels(cropPct, width, height)
    const cuts = pixels && (pixels.width < 0.999 * width || pixels.height < 0.999 * height)
    const cropped = cuts ? await hostBridge.image.crop(tempFile, pixels) : tempFile
    return { imagePath: await resizeToScreen(cropped, screen), cropPct }
  })
