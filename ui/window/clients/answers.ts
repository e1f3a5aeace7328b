import type { Artwork } from '../../../shared/artwork'

export { fieldOf, findList, unwrapList } from '../../../shared/answerLists'

/** A page of search results. */
export interface ArtPage {
  images?: Artwork[]
  total?: number
  total_pages?: number
}
