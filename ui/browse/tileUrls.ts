import type { Artwork } from '../../shared/artwork'
import { toDisplayImageUrl } from '../window/imageUrls'

/** The address that the page can load. Only addresses of the photo service can always be used unchanged. */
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

export const communityImageUrl = (item: Artwork): string | null =>
  toDisplayImageUrl(item.thumb_url || item.urls?.thumb || item.urls?.regular || item.thumbnail)
