import type { Artwork } from '../artwork'
import type { TvKey } from '../tvKeys'

/** What the TV reported about a picture that it has received. */
export interface TransferResult {
  success: true
  content_id?: string
  category_id?: string
  /** The date that Orvella has sent with the picture. Null if the TV ignores such dates, so that none was sent. */
  image_date: string | null
  /** The piece's date in the TV's list. Null if it isn't known. */
  version: string | null
  width: number | null
  height: number | null
}

export interface UploadResult {
  success: true
  content_id?: string
  category_id?: string | null
  image_date?: string | null
  /** The date that the TV lists for the piece, if it is known. */
  version?: string | null
  width?: number | null
  height?: number | null
  /** True if the TV already had the picture, so nothing was sent. */
  skippedDuplicate: boolean
  /** The SHA-256 hash of the file. */
  image_hash: string
}

/** A TV that has a certain artwork, with the id of the artwork's piece on this TV. */
export interface TvPresence {
  tvKey: TvKey
  name: string
  contentId: string | null
  categoryId: string | null
  lastSentAt: string
  /** The date that the TV lists for the piece, if any. A later piece with the same id has another date. */
  version?: string
  state: 'present'
}

export interface ArtworkPresence {
  tvs: TvPresence[]
}

/** A piece on a TV, with the artwork record with which it was sent. */
export type TrackedArtwork = Artwork & {
  trackedContentId: string | null
  trackedCategoryId: string | null
  trackedLastSentAt: string
  /** The date that the TV lists for the piece, if it is known. A later piece with the same id has another date. */
  trackedVersion?: string
}
