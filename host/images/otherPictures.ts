import type { Metadata } from 'sharp'
import type { Rect, Size } from '../../shared/frameMatting'
import { encodeJpegFast } from './encoding'
import { openUpright, readHeader } from './openPicture'
import type { SharpLoader } from './sharpLoader'

const WALL_QUALITY = 92
const WALL_THUMBNAIL_EDGE_PX = 480
const WALL_THUMBNAIL_QUALITY = 82

const PREVIEW_WIDTH = 320
const PREVIEW_QUALITY = 70
const PREVIEW_PIXELS = 16_383 ** 2

const OWN_PREVIEW_WIDTH = 360
const OWN_PREVIEW_QUALITY = 85

export type FileHeader = Pick<Metadata, 'width' | 'height' | 'format' | 'orientation'>

/** Reads the size and the format that are stored in a picture file. Throws if the picture is too large to open. */
export async function readFileHeader(images: SharpLoader, path: string): Promise<FileHeader> {
  const { width, height, format, orientation } = await readHeader(images, path)
  return { width, height, format, orientation }
}

/** Writes the file for a TV of a wall. The given part of the picture fills the whole screen. */
export async function writePartForPanel(
  images: SharpLoader,
  imagePath: string,
  part: Rect,
  { width, height }: Size,
  path: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  const picture = await openUpright(images, imagePath, { header, crop: part })
  await encodeJpegFast(picture.resize(width, height, { fit: 'cover' }), WALL_QUALITY).toFile(path)
}

/** Writes a thumbnail of a file that was made for a TV of a wall. */
export async function writeWallThumbnail(
  images: SharpLoader,
  picturePath: string,
  path: string,
): Promise<void> {
  await images
    .getSharp()(picturePath)
    .resize(WALL_THUMBNAIL_EDGE_PX, WALL_THUMBNAIL_EDGE_PX, { fit: 'inside' })
    .jpeg({ quality: WALL_THUMBNAIL_QUALITY })
    .toFile(path)
}

/** Returns the thumbnail that the window shows for a portrait picture on a TV. */
export const createPortraitThumbnail = async (images: SharpLoader, imagePath: string): Promise<Buffer> =>
  images
    .getSharp()(await images.toDecodableForPreview(imagePath))
    .resize({ width: OWN_PREVIEW_WIDTH })
    .jpeg({ quality: OWN_PREVIEW_QUALITY })
    .toBuffer()

/** Returns a small copy of a picture for an AI app. */
export async function createPreviewForAiApp(images: SharpLoader, bytes: Buffer): Promise<Buffer> {
  const limits = { limitInputPixels: PREVIEW_PIXELS }
  const preview = images
    .getSharp()(await images.toDecodable(bytes), limits)
    .autoOrient()
    .resize({ width: PREVIEW_WIDTH, withoutEnlargement: true })
  return encodeJpegFast(preview, PREVIEW_QUALITY).toBuffer()
}

/** Returns the colours of a tiny version of a picture, to compare it with others. */
export const readTinyVersion = (images: SharpLoader, bytes: Buffer): Promise<Buffer> =>
  images
    .getSharp()(bytes)
    .resize(16, 9, { fit: 'cover' })
    .removeAlpha()
    .toColourspace('srgb')
    .raw()
    .toBuffer()
