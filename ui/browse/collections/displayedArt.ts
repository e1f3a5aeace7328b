import type { Artwork } from '../../../shared/artwork'
import { toDisplayImageUrl } from '../../window/imageUrls'

/** The address of the picture that a tile of a collection shows. */
export const collectionTileUrl = ({ thumb_url, urls, thumbnail }: Artwork): string | null =>
  toDisplayImageUrl(thumb_url || urls?.thumb || urls?.regular || thumbnail)
