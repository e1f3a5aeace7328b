import type { Artwork } from '../../../shared/artwork'
import { loadableUrl } from '../loadableUrl'

/** The address of the thumbnail of a search result. */
export const searchResultImageUrl = (image: Artwork & { needsProxy?: boolean }): string | null =>
  loadableUrl(image.urls?.thumb || image.urls?.regular || null, image)
