import { isArticImageUrl } from '../../../shared/articUrl'
import type { Artwork } from '../../../shared/artwork'
import { toProxiedUrl } from '../../window/imageUrls'

/** The address of a found picture's thumbnail. Some museums give theirs only to the account server's proxy. */
export function searchResultImageUrl({
  urls,
  source,
  needsProxy,
}: Artwork & { needsProxy?: boolean }): string | null {
  const url = urls?.thumb || urls?.regular || null
  return needsProxy || source === 'smithsonian' || isArticImageUrl(url) ? toProxiedUrl(url) : url
}
