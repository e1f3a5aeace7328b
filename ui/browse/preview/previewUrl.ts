import { isArticImageUrl } from '../../../shared/articUrl'
import type { Artwork } from '../../../shared/artwork'
import { flatUrlsOf, largeUrlOf, shownSourceOf } from '../../../shared/artworkReaders'
import { isOnDomain, pictureHosts } from '../../../shared/pictureHosts'
import { toProxiedUrl } from '../../window/imageUrls'

type Shown = Artwork & { needsProxy?: boolean }

/** The address of a picture that is shown large. */
export const previewUrlOf = (image: Shown): string | null => reachable(largeUrlOf(image), image)

/** What can be shown until the large picture has come. */
export const thumbnailUrlOf = (image: Shown): string | null =>
  reachable(image.urls?.thumb ?? flatUrlsOf(image).thumb ?? null, image)

const standsHere = /^(local-file|data|blob):/

const isOnPhotoService = (url: string) =>
  URL.canParse(url) && isOnDomain(new URL(url).hostname, pictureHosts.unsplashImageHost)

/** Some museums give their pictures only to the account server's proxy. */
function reachable(url: string | null, image: Shown): string | null {
  const source = shownSourceOf(image)?.toLowerCase()
  if (!url || standsHere.test(url) || source === 'unsplash' || isOnPhotoService(url)) return url
  const needsProxy = image.needsProxy || source === 'smithsonian' || isArticImageUrl(url)
  return needsProxy ? toProxiedUrl(url) : url
}
