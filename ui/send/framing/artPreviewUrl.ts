import type { Artwork } from '../../../shared/artwork'
import { localFileUrl } from '../../parts/pictureAddress'
import { routeArticImageUrl } from '../../window/imageUrls'

/** The address of a small picture of the artwork. The window has usually loaded it already. */
export function artPreviewUrl(artwork: Artwork): string | null {
  const { localPath, urls, thumb_url, thumbnail, regular_url, url } = artwork
  return (
    localFileUrl(localPath) ??
    routeArticImageUrl(
      urls?.thumb || urls?.small || thumb_url || thumbnail || urls?.regular || regular_url || url || null,
    )
  )
}
