import type { TvArtItem } from '../../shared/bridge/tv'
import { isSamePiece, pieceIdentityOf } from '../../shared/samePiece'
import { parseTvDate } from '../tv/tvDates'

/** What Orvella's records know about a piece that was sent to a TV. */
interface SentPiece {
  contentId: string | null
  uploadedAt: string
  /** The piece's date in the TV's list, if it is known. */
  version?: string
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Whether a TV's list still contains a piece that was sent. A later piece with the same id doesn't count. */
export const isStillListed = (artList: ReadonlyMap<string, TvArtItem>, entry: SentPiece): boolean => {
  const item = entry.contentId && artList.get(entry.contentId)
  return Boolean(item) && !isOtherPiece(item as TvArtItem, entry)
}

/**
 * True if `item` isn't the piece that was sent, but a later one with the same id. If the sent piece's date isn't known,
 * `item` must be more than a day newer than the upload, because the TV's clock may be in another time zone.
 */
export function isOtherPiece(item: TvArtItem, entry: SentPiece): boolean {
  if (entry.version) return !isSamePiece(pieceIdentityOf(item), entry)
  return (parseTvDate(item.image_date) ?? 0) - Date.parse(entry.uploadedAt) > DAY_MS
}
