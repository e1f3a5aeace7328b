import type { ArtworkRecord } from '../../../shared/artwork/artworkRecords'

/** One page of the pictures that an art source has found. */
export interface ArtPage {
  images?: ArtworkRecord[]
  total?: number
  total_pages?: number
}
