import { isArticImageUrl } from '../../../shared/articUrl'
import type { Artwork } from '../../../shared/artwork'
import { largeUrlOf, shownSourceOf } from '../../../shared/artworkReaders'
import { isOnDomain, pictureHosts } from '../../../shared/pictureHosts'
import { toProxiedUrl } from '../../window/imageUrls'

const standsHere = /^(local-file|data|blob):/

const isOnPhotoService = (url: string) =>
  URL.canParse(url) && isOnDomain(new URL(url).hostname, pictureHosts.unsplashImageHost)

/** The address of a picture that is shown large. Some museums give theirs only to the account server's proxy. */
export function previewUrlOf(image: Artwork & { needsProxy?: boolean }): string | null {
  const url = largeUrlOf(image)
  const source = shownSourceOf(image)
  if (!url || standsHere.test(url) || source === 'unsplash' || isOnPhotoService(url)) return url
  const needsProxy = image.needsProxy || source === 'smithsonian' || isArticImageUrl(url)
  return needsProxy ? toProxiedUrl(url) : url
}
