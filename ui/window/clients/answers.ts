import type { Artwork } from '../../../shared/artwork'

export { fieldOf, findList, unwrapList } from '../../../shared/answerLists'

/** A page of art as the searches answer it. */
export interface ArtPage {
  images?: Artwork[]
  total?: number
  total_pages?: number
}
