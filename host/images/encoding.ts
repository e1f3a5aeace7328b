import type { Metadata, Raw, Sharp } from 'sharp'
import { DEFAULT_MAT_COLOR } from '../../shared/frameMatting'

/** What is drawn on a transparent ground looks drawn on paper, wherever it hangs. The window shows it so, too. */
export const layOnPaper = (picture: Sharp): Sharp => picture.flatten({ background: DEFAULT_MAT_COLOR })

/** Huffman tables made to measure would double the time and save 2.5 % of the file. */
export const encodeForPanel = (picture: Sharp, quality = 90): Sharp =>
  layOnPaper(picture).jpeg({ quality, optimiseCoding: false })

/** Small rather than quick. */
export const encodeForUpload = (picture: Sharp, quality: number): Sharp =>
  layOnPaper(picture).jpeg({ quality, mozjpeg: true })

/**
 * A piece of a picture in the picture's own format. It is decoded again at the next step, so it is written fast and
 * with a quality of which nothing shows in the finished picture.
 */
export function encodeCutOut(picture: Sharp, { format, compression }: Metadata): Sharp {
  if (format === 'jpeg' || compression === 'hevc') {
    return picture.jpeg({ quality: 95, chromaSubsampling: '4:4:4', optimiseCoding: false })
  }
  if (format === 'webp') return picture.webp({ quality: 95, effort: 0 })
  if (format === 'heif') return picture.avif({ quality: 90, effort: 0 })
  if (format === 'tiff') return picture.tiff({ compression: 'lzw' })
  // Named always, or the name of the file would decide.
  return format === 'gif' ? picture.gif() : picture.png()
}

/** Pixels on their way to the next step. */
export interface RawPicture {
  input: Buffer
  raw: Raw
}

export async function toRaw(picture: Sharp): Promise<RawPicture> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  return { input: data, raw: info }
}
