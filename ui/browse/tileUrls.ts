import type { Artwork } from '../../shared/artwork'
import { toDisplayImageUrl } from '../window/imageUrls'

/** Pictures of the photo service load from wherever it keeps them, so theirs alone stay as they are. */
const addressFor = ({ source }: Artwork, url: string | null | undefined) =>
  source === 'unsplash' ? url || null : toDisplayImageUrl(url)

/** The wall of a chart shows its pictures large. */
export const popularImageUrl = (item: Artwork): string | null =>
  addressFor(
    item,
    item.regular_url || item.urls?.regular || item.thumb_url || item.urls?.thumb || item.thumbnail,
  )

export const artistArtImageUrl = (item: Artwork): string | null =>
  addressFor(item, item.thumb_url || item.urls?.thumb || item.urls?.regular || item.thumbnail)

export const communityImageUrl = (item: Artwork): string | null =>
  toDisplayImageUrl(item.thumb_url || item.urls?.thumb || item.urls?.regular || item.thumbnail)
