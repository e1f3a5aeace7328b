import type { Artwork } from '../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../shared/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { computeCoverCropPct, resolveCropPctToPixels } from '../../../shared/frameMatting'
import type { CropPct, FrameRenderOptions, Size } from '../../../shared/bridge/pictures'
import type { SavedDownload } from '../../../shared/bridge/library'
import { hasCode } from '../../../shared/errorCodes'
import { hostBridge } from '../../bridge'
import { downloadTracker } from '../../window/clients/downloadTracker'
import { unsplashApi } from '../../window/clients/unsplashApi'
import { cropPctToCropData } from './pictureRecipes'

/**
 * Copies, downloads or renders the picture into a temp file, and returns the path of that file. Never returns the path
 * of the user's own file, because the next step deletes the returned file.
 */
export async function fetchOriginal(image: Artwork): Promise<string> {
  if (image.isLocal && image.localPath) return hostBridge.file.copyToTemp(image.localPath)
  // A collage is rendered from its recipe. If the collage comes from another computer, its address only leads to a
  // small preview.
  if (isCollageRecipe(image.recipe)) return hostBridge.image.renderCollageRecipe(image.recipe)
  const address = urlLargeEnoughForTv(image)
  if (!address) throw new Error('This image has no downloadable source.')
  return hostBridge.image.downloadOriginal(address)
}

/**
 * Runs a step that deletes its source file when it succeeds. If the step fails, this function deletes the source file.
 */
async function consuming<T>(filePath: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step()
  } catch (error) {
    await hostBridge.file.deleteTemp(filePath).catch(() => false)
    throw error
  }
}

async function sizeOf(filePath: string): Promise<Size> {
  const size = await hostBridge.image.getDimensions(filePath)
  if (!size?.width || !size.height) throw new Error('Could not determine image dimensions')
  return size
}

export const cropPicture = (filePath: string, cropPct: CropPct): Promise<string> =>
  consuming(filePath, async () =>
    hostBridge.image.crop(filePath, cropPctToCropData(cropPct, await sizeOf(filePath))),
  )

/** Crops a picture and resizes it to fill the screen. */
export const cropToScreen = async (filePath: string, cropPct: CropPct, screen: Size): Promise<string> =>
  resizeToScreen(await cropPicture(filePath, cropPct), screen)

export const resizeToScreen = (filePath: string, screen: Size) =>
  consuming(filePath, () => hostBridge.image.resize(filePath, screen))

/**
 * Renders a picture with its mat or background. Without a crop, the host chooses the part of the picture that fills the
 * mat's opening.
 */
export const renderInFrame = (
  filePath: string,
  cropPct: CropPct | null,
  options: Omit<FrameRenderOptions, 'cropData'>,
): Promise<string> =>
  consuming(filePath, async () => {
    const cropData = cropPct && cropPctToCropData(cropPct, await sizeOf(filePath))
    return hostBridge.image.renderForFrame(filePath, { ...options, ...(cropData && { cropData }) })
  })

/**
 * Crops the middle of a picture so that it fills the screen. The crop depends only on the picture's size, so every
 * device computes the same crop.
 */
export const autoCropAndResize = (filePath: string, screen: Size) =>
  consuming(filePath, async () => {
    const { width, height } = await sizeOf(filePath)
    const cropPct = computeCoverCropPct(width, height, screen.width, screen.height)
    const pixels = resolveCropPctToPixels(cropPct, width, height)
    const cuts = pixels && (pixels.width < 0.999 * width || pixels.height < 0.999 * height)
    const cropped = cuts ? await hostBridge.image.crop(filePath, pixels) : filePath
    return { imagePath: await resizeToScreen(cropped, screen), cropPct }
  })

type SavedPicture = Omit<SavedDownload, 'savedPath'> & { savedPath: string | null }

/**
 * Copies a finished picture into the library's Downloads, and returns the copy's path and record. The caller still has
 * to delete the file at `imagePath`.
 */
export async function saveImageToDownloads(
  imagePath: string,
  sourceImage: Artwork | null = null,
): Promise<SavedPicture> {
  try {
    const saved = await hostBridge.collections.saveToDownloads({ imagePath, sourceImage })
    return { ...saved, savedPath: saved.savedPath || null }
  } catch (error) {
    if (hasCode(error, 'NO_HANDLER'))
      throw new Error('Restart Orvella to use saved collections.', { cause: error })
    throw error
  }
}

/** Reports the download of a catalogue picture to the account, and to Unsplash if it comes from there. Never throws. */
export async function trackImageDownload(image: Artwork | null | undefined): Promise<boolean> {
  if (!image || image.isLocal) return false
  const { urls, user } = image
  const download_location = image.links?.download_location || null
  if (image.source === 'unsplash' && download_location)
    await unsplashApi.sendDownloadRequest(download_location)
  const hasSize = [image.width, image.height].every((side) => Number.isInteger(side) && Number(side) > 0)
  return downloadTracker.storeDownload({
    image_id: image.image_id || image.remoteImageId || image.id || null,
    profile_link: image.profile_link || user?.links?.html || null,
    profile_image: image.profile_image || user?.profile_image?.medium || user?.profile_image?.small || null,
    username: image.username || user?.username || user?.name || null,
    full_url: urls?.full || image.full_url || image.url,
    regular_url: urls?.regular || image.regular_url || image.url,
    thumb_url: urls?.thumb || image.thumb_url || image.thumbnail_url || image.thumbnail,
    quality: image.quality,
    source: image.source || image.source_name || 'remote',
    download_location,
    ...(hasSize && { width: image.width, height: image.height }),
  })
}
