import { resolveCropPctToPixels, type CropPct } from '../../../shared/frameMatting'
import { withFastJpegOutput, withSmallJpegOutput, fillTransparentPartsWithMatColor } from './encoding'
import { clampCropToUprightPicture, isAbsolutePath, uprightSizeFromHeader } from './openPicture'
import type { SharpLoader } from '../decoding/sharpLoader'

export const DEFAULT_THUMBNAIL_EDGE_PX = 480
const MIN_THUMBNAIL_EDGE_PX = 64
const MAX_THUMBNAIL_EDGE_PX = 1024

const PORTRAIT_WIDTH = 360
const PORTRAIT_QUALITY = 85

const AI_APP_WIDTH = 320
const AI_APP_QUALITY = 70
const AI_APP_MAX_INPUT_PIXELS = 16_383 ** 2

/** Returns a small JPEG copy of a picture, in base64. Throws unless `maxEdge` is between 64 and 1024 pixels. */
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
    .getSharp()(await images.toDecodableAndShrinkIfHeic(imagePath))
    .autoOrient()
    .resize(edge, edge, { fit: 'inside', withoutEnlargement: true })
  return (await withSmallJpegOutput(picture, 72).toBuffer()).toString('base64')
}

/**
 * Returns a WebP copy of a picture, or of a part of the picture. The copy is at most `maxWidth` pixels wide. Transparent
 * parts get the default colour of mats, as on the TV.
 */
export async function encodeWebpCopy(
  images: SharpLoader,
  imagePath: string,
  maxWidth: number,
  part: CropPct | null = null,
): Promise<Buffer> {
  const source = await images.toDecodableAndShrinkIfHeic(imagePath)
  const sharp = images.getSharp()
  const whole = fillTransparentPartsWithMatColor(sharp(source)).autoOrient()
  const header = part && (await sharp(source).metadata())
  const { width: w = 0, height: h = 0 } = header ? uprightSizeFromHeader(header) : {}
  const crop = header && clampCropToUprightPicture(header, resolveCropPctToPixels(part, w, h))
  return (crop ? whole.extract(crop) : whole)
    .resize({ width: maxWidth, withoutEnlargement: true })
    .webp({ quality: 80, effort: 1 })
    .toBuffer()
}

/**
 * Returns the thumbnail that the window shows for a portrait picture on a TV. `panelFile` is the file that was sent. It
 * is already upright, so its EXIF orientation is ignored.
 */
export const createThumbnailOfPortraitPanelFile = async (
  images: SharpLoader,
  panelFile: string,
): Promise<Buffer> =>
  images
    .getSharp()(await images.toDecodableAndShrinkIfHeic(panelFile))
    .resize({ width: PORTRAIT_WIDTH })
    .jpeg({ quality: PORTRAIT_QUALITY })
    .toBuffer()

/** Returns a small copy of a picture for an AI app. */
export async function encodePreviewForAiApp(images: SharpLoader, bytes: Buffer): Promise<Buffer> {
  const limits = { limitInputPixels: AI_APP_MAX_INPUT_PIXELS }
  const preview = images
    .getSharp()(await images.toDecodable(bytes), limits)
    .autoOrient()
    .resize({ width: AI_APP_WIDTH, withoutEnlargement: true })
  return withFastJpegOutput(preview, AI_APP_QUALITY).toBuffer()
}

/** Returns the pixels of a tiny copy of a picture, to compare it with others. */
export const readPixelsOfTinyCopy = (images: SharpLoader, bytes: Buffer): Promise<Buffer> =>
  images
    .getSharp()(bytes)
    .resize(16, 9, { fit: 'cover' })
    .removeAlpha()
    .toColourspace('srgb')
    .raw()
    .toBuffer()
