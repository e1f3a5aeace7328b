import type { Artwork } from '../../../shared/artwork'

/** A page of search results. */
export interface ArtPage {
  images?: Artwork[]
  total?: number
  total_pages?: number
}
