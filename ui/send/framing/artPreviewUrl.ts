import type { Artwork } from '../../../shared/artwork'
import { localFileUrl } from '../../../shared/localFileUrl'
import { routeArticImageUrl } from '../../window/imageUrls'

/** The address of the artwork's file on this computer, or of its small version on the web. */
export function artPreviewUrl(artwork: Artwork): string | null {
  const { localPath, urls, thumb_url, thumbnail, regular_url, url } = artwork
  return (
    localFileUrl(localPath) ??
    routeArticImageUrl(
      urls?.thumb || urls?.small || thumb_url || thumbnail || urls?.regular || regular_url || url || null,
    )
  )
}
