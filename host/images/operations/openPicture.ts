import { isAbsolute } from 'node:path'
import type { Metadata, Sharp } from 'sharp'
import type { PictureSize } from '../../../shared/bridge/pictures'
import type { CropData, Rect, Size } from '../../../shared/frameMatting'
import { fillTransparentPartsWithMatColor } from './encoding'
import type { SharpLoader } from '../decoding/sharpLoader'
import { assertImageWithinLimits } from '../decoding/imageLimits'

/**
 * The size in which a picture is displayed. EXIF orientations 5 to 8 rotate a picture by 90°, so its width becomes its
 * height.
 */
export function getOrientedDimensions({
  width,
  height,
  orientation = 1,
}: Pick<Metadata, 'width' | 'height' | 'orientation'>): Size {
  const isTurned = orientation >= 5 && orientation <= 8 && width && height
  return isTurned ? { width: height, height: width } : { width, height }
}

/**
 * Whether every browser shows a file with this header correctly. Browsers can show other files rotated, animated, in
 * wrong colours or not at all.
 */
const isShownByAllBrowsers = ({ format, space, orientation = 1 }: Metadata) =>
  space !== 'cmyk' && (format === 'jpeg' || (format === 'png' && orientation === 1))

/** The size in which a picture is displayed, and whether browsers need a copy in another format. */
export const uprightSizeFromHeader = (header: Metadata): PictureSize => ({
  ...getOrientedDimensions(header),
  ...(!isShownByAllBrowsers(header) && { needsCopy: true }),
})

/**
 * Rounds a crop to whole pixels, and limits it to the picture. At least one pixel remains, even of a crop outside the
 * picture. Returns null if the crop or the picture's size is missing.
 */
export function clampCropToPicture(
  cropData: CropData | null | undefined,
  imgWidth: number,
  imgHeight: number,
): Rect | null {
  if (!cropData || !imgWidth || !imgHeight) return null
  const within = (value: number, min: number, max: number) => Math.min(max, Math.max(min, Math.round(value)))
  const left = within(cropData.x, 0, imgWidth - 1)
  const top = within(cropData.y, 0, imgHeight - 1)
  return {
    left,
    top,
    width: within(cropData.width, 1, imgWidth - left),
    height: within(cropData.height, 1, imgHeight - top),
  }
}

/** Reads a picture's header. Throws if the picture is too large to open. */
export const readHeader = async (images: SharpLoader, imagePath: string): Promise<Metadata> =>
  assertImageWithinLimits(await images.getSharp()(imagePath).metadata())

export type PictureSizeAndFormat = Pick<
  Metadata,
  'width' | 'height' | 'format' | 'orientation' | 'space' | 'channels'
>

/**
 * Reads the size and the format that are stored in a picture file. The size is that before the rotation by
 * `orientation`. Throws if the picture is too large to open.
 */
export async function readStoredSizeAndFormat(
  images: SharpLoader,
  path: string,
): Promise<PictureSizeAndFormat> {
  const { width, height, format, orientation, space, channels } = await readHeader(images, path)
  return { width, height, format, orientation, space, channels }
}

/** Like `clampCropToPicture`, for a crop in pixels of the upright picture. */
export function clampCropToUprightPicture(
  header: Metadata,
  cropData: CropData | null | undefined,
): Rect | null {
  const { width, height } = getOrientedDimensions(header)
  return clampCropToPicture(cropData, width, height)
}

/** Opens a picture with sharp. The result is upright, cropped if `crop` is given, and has no transparent parts. */
export async function openUpright(
  images: SharpLoader,
  imagePath: string,
  { header, crop }: { header?: Metadata; crop?: Rect | null } = {},
): Promise<Sharp> {
  const sharp = images.getSharp()
  const picture = fillTransparentPartsWithMatColor(
    sharp(await images.toDecodable(imagePath, header)),
  ).autoOrient()
  return crop ? picture.extract(crop) : picture
}

/**
 * Opens a picture with sharp, and resizes and crops it to fill the given size. Without `crop`, the part that stands out
 * most stays visible.
 */
export const openResizedToFill = async (
  images: SharpLoader,
  imagePath: string,
  { width, height }: Size,
  { header, crop }: { header: Metadata; crop?: Rect | null },
): Promise<Sharp> =>
  (await openUpright(images, imagePath, { header, crop })).resize(width, height, {
    fit: 'cover',
    position: crop ? 'centre' : 'attention',
  })

export const isAbsolutePath = (path: unknown): boolean => typeof path === 'string' && isAbsolute(path)
