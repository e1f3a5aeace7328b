import type { Artwork } from '../artwork'
import type { HostTvKey } from '../tvKeys'

/** What the TV confirmed about a picture that it received. */
export interface TransferResult {
  success: true
  content_id?: string
  category_id?: string
  /** The date sent along; null on TVs that take none. */
  image_date: string | null
  /** The same, where the TV lists the piece under it: together with the content id it names the piece for good. */
  version: string | null
  width: number | null
  height: number | null
}

export interface UploadResult {
  success: true
  content_id?: string
  category_id?: string | null
  image_date?: string | null
  /** The date under which the TV lists the piece, where that is known. */
  version?: string | null
  width?: number | null
  height?: number | null
  /** The TV had the picture already; nothing was sent. */
  skippedDuplicate: boolean
  /** SHA-256 of the file. */
  image_hash: string
}

/** One TV that holds an artwork. */
export interface TvPresence {
  tvKey: HostTvKey
  name: string
  contentId: string | null
  categoryId: string | null
  lastSentAt: string
  /** The date that tells the piece from a later one of the same id, on TVs that list it. */
  version?: string
  state: 'present'
}

export interface ArtworkPresence {
  tvs: TvPresence[]
}

/** A piece on a TV, as it was sent there. */
export type TrackedArtwork = Artwork & {
  trackedContentId: string | null
  trackedCategoryId: string | null
  trackedLastSentAt: string
  /** The date that tells the piece from a later one of the same id, where it is known. */
  trackedVersion?: string
}
