import type { TvArtItem } from '../../../shared/bridge/tv'
import type { PictureWork } from '../../images/process/pictureWork'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import { uniqueTvArt } from '../art/artCategories'

type Images = Pick<PictureWork, 'readPixelsOfTinyCopy'>

export interface SoughtPicture {
  imageData: Buffer
  width: number | null
  height: number | null
}

interface PiecesOnTv {
  /** The TV's list, read after the upload. */
  artList: readonly TvArtItem[]
  /** The ids of pieces that are known to be other pictures. */
  others?: readonly string[]
  getThumbnail(contentId: string): Promise<string | null>
}

/** Two pictures count as the same if their colour values (0 to 255) differ by at most this much on average. */
const MOST_DIFFERENCE = 8
/** The best match must be better than the second best by at least this much. */
const LEAST_DIFFERENCE = 1
const MOST_COMPARED = 12

/**
 * Finds out which new piece on a TV is a picture that Orvella has sent. This is for TVs that neither confirm the
 * picture clearly nor list it under its date. A phone may have sent photos at the same time, so sizes and thumbnails
 * are compared. Null if the result isn't certain.
 */
export async function findPieceByThumbnailIfCertain(
  sought: SoughtPicture,
  { artList, others, getThumbnail }: PiecesOnTv,
  images: Images,
): Promise<TvArtItem | null> {
  const known = new Set(others)
  const possible = uniqueTvArt(artList.filter(isMyPhotosArtItem))
    .filter((item) => !known.has(item.content_id) && mayHaveSize(item, sought))
    .slice(-MOST_COMPARED)
  const pixels = possible.length > 0 ? await pixelsOf(sought.imageData, images) : null
  const compared: { item: TvArtItem; difference: number | null }[] = []
  for (const item of possible) {
    const thumbnail = await getThumbnail(item.content_id).catch(() => null)
    const found = thumbnail && (await pixelsOf(Buffer.from(thumbnail.split(',')[1] ?? '', 'base64'), images))
    compared.push({ item, difference: pixels && found ? differenceOf(pixels, found) : null })
  }
  const isOnlyNewOne = others !== undefined && compared.length === 1
  // TVs return only a part of an upright picture as its thumbnail. So a different thumbnail doesn't prove that the
  // piece is another picture.
  const isUpright = Number(sought.height) > Number(sought.width)
  if (isOnlyNewOne && (isUpright || compared[0]!.difference === null)) return compared[0]!.item
  const [closest, next] = compared
    .map(({ item, difference }) => ({ item, difference: difference ?? Infinity }))
    .sort((one, other) => one.difference - other.difference)
  if (!closest || closest.difference > MOST_DIFFERENCE) return null
  return !next || next.difference - closest.difference >= LEAST_DIFFERENCE ? closest.item : null
}

/** Whether the piece may have the picture's size. Also true if the TV doesn't list the piece's size. */
const mayHaveSize = (item: TvArtItem, { width, height }: SoughtPicture): boolean =>
  !(Number(item.width) > 0 && Number(item.height) > 0) ||
  (Number(item.width) === width && Number(item.height) === height)

/** The colours of a tiny version of the picture. Null if it can't be read. */
const pixelsOf = (picture: Buffer, images: Images): Promise<Buffer | null> =>
  images.readPixelsOfTinyCopy(picture).catch(() => null)

const differenceOf = (one: Buffer, other: Buffer): number =>
  one.reduce((sum, value, i) => sum + Math.abs(value - (other[i] ?? 0)), 0) / one.length
