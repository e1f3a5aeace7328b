import type { Metadata, Raw, Sharp } from 'sharp'
import { DEFAULT_MAT_COLOR } from '../../shared/frameMatting'

/** Gives the transparent parts of a picture the colour of paper, as the window shows them too. */
export const fillTransparentParts = (picture: Sharp): Sharp =>
  picture.flatten({ background: DEFAULT_MAT_COLOR })

/** Encodes fast: `optimiseCoding` would take twice as long and make the file only 2.5 % smaller. */
export const encodeForPanel = (picture: Sharp, quality = 90): Sharp =>
  fillTransparentParts(picture).jpeg({ quality, optimiseCoding: false })

/** Makes a smaller file than `encodeForPanel` of the same quality, but takes longer. */
export const encodeForUpload = (picture: Sharp, quality: number): Sharp =>
  fillTransparentParts(picture).jpeg({ quality, mozjpeg: true })

/**
 * Encodes a crop in the format of the original picture. HEIC becomes JPEG, and rare formats become PNG. The next step
 * decodes it again, so it is encoded fast and in such a high quality that the result looks the same.
 */
export function encodeLikeOriginal(picture: Sharp, { format, compression }: Metadata): Sharp {
  if (format === 'jpeg' || compression === 'hevc') {
    return picture.jpeg({ quality: 95, chromaSubsampling: '4:4:4', optimiseCoding: false })
  }
  if (format === 'webp') return picture.webp({ quality: 95, effort: 0 })
  if (format === 'heif') return picture.avif({ quality: 90, effort: 0 })
  if (format === 'tiff') return picture.tiff({ compression: 'lzw' })
  // The format is always set, because sharp would otherwise choose it by the file's name.
  return format === 'gif' ? picture.gif() : picture.png()
}

/** Uncompressed pixels, which one step passes to the next. */
export interface RawPicture {
  input: Buffer
  raw: Raw
}

export async function toRaw(picture: Sharp): Promise<RawPicture> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  return { input: data, raw: info }
}
