import type { PictureSize } from '../../shared/bridge/pictures'
import { type CropData, type CropPct, type OrientationMode, type Size } from '../../shared/frameMatting'
import {
  withOriginalOutputFormat,
  withFastJpegOutput,
  withSmallJpegOutput,
  fillTransparentParts,
} from './encoding'
import {
  limitCropToUprightPicture,
  isAbsolutePath,
  openResizedToFill,
  openUpright,
  pictureSizeFromHeader,
  readHeader,
} from './openPicture'
import type { SharpLoader } from './sharpLoader'

const AUTO_CROP_COPY_EDGE_PX = 640
const AUTO_CROP_TARGETS = { landscape: { width: 320, height: 180 }, portrait: { width: 180, height: 320 } }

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
    crop: limitCropToUprightPicture(header, cropData),
  })
  await withOriginalOutputFormat(cutOut, header).toFile(outputPath)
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
  const crop = limitCropToUprightPicture(header, cropData)
  const part = await openResizedToFill(images, imagePath, dimensions, { header, crop })
  return (await withFastJpegOutput(part).toBuffer()).toString('base64')
}

export const getImageDimensions = async (images: SharpLoader, imagePath: string): Promise<PictureSize> =>
  pictureSizeFromHeader(await readHeader(images, imagePath))

/**
 * Finds the crop that has the panel's shape and contains the part of the picture that stands out most. Uses a small
 * copy of the picture, because that is faster.
 */
export async function getAutoCropPct(
  images: SharpLoader,
  imagePath: string,
  orientationMode: OrientationMode,
): Promise<CropPct> {
  const sharp = images.getSharp()
  // The small copy is made separately, because sharp only applies the last `resize` of a pipeline.
  const { data, info: copy } = await fillTransparentParts(
    sharp(await images.toDecodableForPreview(imagePath)),
  )
    .autoOrient()
    .resize(AUTO_CROP_COPY_EDGE_PX, AUTO_CROP_COPY_EDGE_PX, { fit: 'inside', withoutEnlargement: true })
    .raw()
    .toBuffer({ resolveWithObject: true })
  const target = orientationMode === 'portrait' ? AUTO_CROP_TARGETS.portrait : AUTO_CROP_TARGETS.landscape
  const { info: kept } = await sharp(data, { raw: copy })
    .resize(target.width, target.height, { fit: 'cover', position: 'attention' })
    .raw()
    .toBuffer({ resolveWithObject: true })

  const scale = Math.max(target.width / copy.width, target.height / copy.height)
  const scaledWidth = copy.width * scale
  const scaledHeight = copy.height * scale
  const widthPct = clampUnit(target.width / scaledWidth)
  const heightPct = clampUnit(target.height / scaledHeight)
  return {
    xPct: clampUnit(Math.min(1 - widthPct, -(kept.cropOffsetLeft ?? 0) / scaledWidth)),
    yPct: clampUnit(Math.min(1 - heightPct, -(kept.cropOffsetTop ?? 0) / scaledHeight)),
    widthPct,
    heightPct,
  }
}

const clampUnit = (value: number) => Math.min(1, Math.max(0, value))
