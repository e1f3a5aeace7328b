import { isAbsolute } from 'node:path'
import type { PictureSize } from '../../shared/bridge/pictures'
import {
  resolveCropPctToPixels,
  type CropData,
  type CropPct,
  type OrientationMode,
  type Size,
} from '../../shared/frameMatting'
import { encodeLikeOriginal, encodeJpegFast, encodeSmallJpeg, fillTransparentParts } from './encoding'
import { cropInPixels, pictureSizeOf, openResizedToFill, openUpright, readHeader } from './openPicture'
import type { SharpLoader } from './sharpLoader'

export const DEFAULT_THUMBNAIL_EDGE_PX = 480
const MIN_THUMBNAIL_EDGE_PX = 64
const MAX_THUMBNAIL_EDGE_PX = 1024

const AUTO_CROP_COPY_EDGE_PX = 640
const AUTO_CROP_TARGETS = { landscape: { width: 320, height: 180 }, portrait: { width: 180, height: 320 } }

/** Crops a picture. `cropData` is given in pixels of the upright picture, as the user sees it. */
export async function cropPicture(
  images: SharpLoader,
  imagePath: string,
  cropData: CropData,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  const cutOut = await openUpright(images, imagePath, { header, crop: cropInPixels(header, cropData) })
  await encodeLikeOriginal(cutOut, header).toFile(outputPath)
}

/** Resizes and crops a picture to fill a size, so that the part that stands out most stays visible. */
export async function resizeToFill(
  images: SharpLoader,
  imagePath: string,
  dimensions: Size,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  await encodeJpegFast(await openResizedToFill(images, imagePath, dimensions, { header })).toFile(outputPath)
}

/** Returns a small JPEG copy of a picture, in base64. */
export async function createThumbnailBase64(
  images: SharpLoader,
  imagePath: string,
  maxEdge: number,
): Promise<string> {
  if (!isAbsolutePath(imagePath)) throw new Error('Invalid thumbnail source path')
  const edge = Number(maxEdge)
  if (!Number.isInteger(edge) || edge < MIN_THUMBNAIL_EDGE_PX || edge > MAX_THUMBNAIL_EDGE_PX) {
    throw new Error('Invalid thumbnail dimensions')
  }
  const picture = images
    .getSharp()(await images.toDecodableForPreview(imagePath))
    .autoOrient()
    .resize(edge, edge, { fit: 'inside', withoutEnlargement: true })
  return (await encodeSmallJpeg(picture, 72).toBuffer()).toString('base64')
}

/** Returns a WebP copy of a picture, or of a part of the picture. The copy is at most `width` pixels wide. */
export async function createWebpCopy(
  images: SharpLoader,
  imagePath: string,
  width: number,
  part: CropPct | null = null,
): Promise<Buffer> {
  const source = await images.toDecodableForPreview(imagePath)
  const sharp = images.getSharp()
  const whole = fillTransparentParts(sharp(source)).autoOrient()
  const header = part && (await sharp(source).metadata())
  const { width: w = 0, height: h = 0 } = header ? pictureSizeOf(header) : {}
  const crop = header && cropInPixels(header, resolveCropPctToPixels(part, w, h))
  return (crop ? whole.extract(crop) : whole)
    .resize({ width, withoutEnlargement: true })
    .webp({ quality: 80, effort: 1 })
    .toBuffer()
}

/**
 * Encodes the whole picture as a new JPEG, in base64. The new file contains no metadata, which could reveal where and
 * when the photo was taken.
 */
export async function exportWithoutMetadataBase64(images: SharpLoader, imagePath: string): Promise<string> {
  if (!isAbsolutePath(imagePath)) throw new Error('Invalid upload source path')
  const picture = await openUpright(images, imagePath)
  return (await encodeSmallJpeg(picture, 92).toBuffer()).toString('base64')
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
  const crop = cropInPixels(header, cropData)
  const part = await openResizedToFill(images, imagePath, dimensions, { header, crop })
  return (await encodeJpegFast(part).toBuffer()).toString('base64')
}

export const getImageDimensions = async (images: SharpLoader, imagePath: string): Promise<PictureSize> =>
  pictureSizeOf(await readHeader(images, imagePath))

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

const isAbsolutePath = (path: unknown) => typeof path === 'string' && isAbsolute(path)

const clampUnit = (value: number) => Math.min(1, Math.max(0, value))
