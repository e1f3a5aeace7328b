import type { Artwork } from '../../shared/artwork'
import { toDisplayImageUrl } from '../window/imageUrls'

/**
 * Returns an address from which the page can load the picture. Addresses of Unsplash are used unchanged; most others
 * are loaded through the account server's proxy.
 */
const addressFor = ({ source }: Artwork, url: string | null | undefined) =>
  source === 'unsplash' ? url || null : toDisplayImageUrl(url)

/** The picture for a tile of the popular chart. The regular size is preferred, because these tiles are large. */
export const popularImageUrl = (item: Artwork): string | null =>
  addressFor(
    item,
    item.regular_url || item.urls?.regular || item.thumb_url || item.urls?.thumb || item.thumbnail,
  )

export const artistArtImageUrl = (item: Artwork): string | null =>
  addressFor(item, item.thumb_url || item.urls?.thumb || item.urls?.regular || item.thumbnail)

/** The picture for a tile of a collection: of the user, of the community, or a curated one. */
export const collectionImageUrl = ({ thumb_url, urls, thumbnail }: Artwork): string | null =>
  toDisplayImageUrl(thumb_url || urls?.thumb || urls?.regular || thumbnail)
