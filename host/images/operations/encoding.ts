import type { Metadata, Raw, Sharp } from 'sharp'
import { DEFAULT_MAT_COLOR } from '../../../shared/frameMatting'

/**
 * Fills the transparent parts of a picture with the default colour of mats. The window shows transparent parts in the
 * same colour.
 */
export const fillTransparentPartsWithMatColor = (picture: Sharp): Sharp =>
  picture.flatten({ background: DEFAULT_MAT_COLOR })

/**
 * Encodes a JPEG fast. With `optimiseCoding`, encoding would take twice as long, and the file would only be 2.5 %
 * smaller.
 */
export const withFastJpegOutput = (picture: Sharp, quality = 90): Sharp =>
  fillTransparentPartsWithMatColor(picture).jpeg({ quality, optimiseCoding: false })

/** Encodes a JPEG into a smaller file than `withFastJpegOutput` does, but takes longer. */
export const withSmallJpegOutput = (picture: Sharp, quality: number): Sharp =>
  fillTransparentPartsWithMatColor(picture).jpeg({ quality, mozjpeg: true })

/**
 * Encodes a cropped picture in the format of the original file. HEIC becomes JPEG, and rare formats become PNG. The
 * file is soon decoded again, so the encoding is fast, and its quality is so high that no difference is visible.
 */
export function withOriginalFormatOrSubstitute(picture: Sharp, { format, compression }: Metadata): Sharp {
  if (format === 'jpeg' || compression === 'hevc') {
    return picture.jpeg({ quality: 95, chromaSubsampling: '4:4:4', optimiseCoding: false })
  }
  // With less effort, WebP can't encode detailed pictures of 16 megapixels or more.
  if (format === 'webp') return picture.webp({ quality: 95, effort: 2 })
  if (format === 'heif') return picture.avif({ quality: 90, effort: 0 })
  if (format === 'tiff') return picture.tiff({ compression: 'lzw' })
  // Always sets a format, because sharp would otherwise choose one by the name of the file.
  return format === 'gif' ? picture.gif() : picture.png()
}

/** The uncompressed pixels of a picture, which one processing step passes to the next. */
export interface RawPicture {
  input: Buffer
  raw: Raw
}

export async function toRaw(picture: Sharp): Promise<RawPicture> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  return { input: data, raw: info }
}
