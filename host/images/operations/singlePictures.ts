import type { PictureSize } from '../../../shared/bridge/pictures'
import type { CropData, Size } from '../../../shared/frameMatting'
import { withOriginalFormatOrSubstitute, withFastJpegOutput, withSmallJpegOutput } from './encoding'
import {
  clampCropToUprightPicture,
  isAbsolutePath,
  openResizedToFill,
  openUpright,
  uprightSizeFromHeader,
  readHeader,
} from './openPicture'
import type { SharpLoader } from '../decoding/sharpLoader'

/** Crops a picture. `cropData` is given in pixels of the upright picture, as the user sees it. */
export async function saveCropped(
  images: SharpLoader,
  imagePath: string,
  cropData: CropData,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  const cutOut = await openUpright(images, imagePath, {
    header,
    crop: clampCropToUprightPicture(header, cropData),
  })
  await withOriginalFormatOrSubstitute(cutOut, header).toFile(outputPath)
}

/** Resizes and crops a picture to fill a size, so that the part that stands out most stays visible. */
export async function saveResizedToFill(
  images: SharpLoader,
  imagePath: string,
  dimensions: Size,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  await withFastJpegOutput(await openResizedToFill(images, imagePath, dimensions, { header })).toFile(
    outputPath,
  )
}

/**
 * Encodes the whole picture as a new JPEG, in base64. The new file contains no metadata, which could reveal where and
 * when the photo was taken.
 */
export async function exportWithoutMetadataBase64(images: SharpLoader, imagePath: string): Promise<string> {
  if (!isAbsolutePath(imagePath)) throw new Error('Invalid upload source path')
  const picture = await openUpright(images, imagePath)
  return (await withSmallJpegOutput(picture, 92).toBuffer()).toString('base64')
}

/**
 * The JPEG quality of photos that are uploaded as templates for AI paintings. Only the painting is shown, so the photo
 * can be compressed more than pictures for a TV.
 */
const UPLOAD_QUALITY = 85

/**
 * Crops and resizes a picture, and encodes the result as a JPEG without metadata, in base64. The encoding is fast,
 * because the user is waiting for it.
 */
export async function exportPartWithoutMetadataBase64(
  images: SharpLoader,
  imagePath: string,
  cropData: CropData,
  dimensions: Size,
): Promise<string> {
  if (!isAbsolutePath(imagePath)) throw new Error('Invalid upload source path')
  const header = await readHeader(images, imagePath)
  const crop = clampCropToUprightPicture(header, cropData)
  const part = await openResizedToFill(images, imagePath, dimensions, { header, crop })
  return (await withFastJpegOutput(part, UPLOAD_QUALITY).toBuffer()).toString('base64')
}

export const getUprightDimensions = async (images: SharpLoader, imagePath: string): Promise<PictureSize> =>
  uprightSizeFromHeader(await readHeader(images, imagePath))
