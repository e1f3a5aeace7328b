import type { Artwork } from '../../../shared/artwork'

/** One page of the pictures that an art source has found. */
export interface ArtPage {
  images?: Artwork[]
  total?: number
  total_pages?: number
}
