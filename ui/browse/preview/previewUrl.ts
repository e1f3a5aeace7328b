import type { Artwork } from '../../../shared/artwork'
import { flatUrlsOf, largeUrlOf, shownSourceOf } from '../../../shared/artworkReaders'
import { isOnDomain, pictureHosts } from '../../../shared/pictureHosts'
import { loadableUrl } from '../loadableUrl'

type Shown = Artwork & { needsProxy?: boolean }

/** The address of the large version of a picture, for previews and large tiles. */
export const previewUrlOf = (image: Shown): string | null => reachable(largeUrlOf(image), image)

/** The address of the thumbnail, which is shown until the large picture has loaded. */
export const thumbnailUrlOf = (image: Shown): string | null =>
  reachable(image.urls?.thumb ?? flatUrlsOf(image).thumb ?? null, image)

const standsHere = /^(local-file|data|blob):/

const isOnPhotoService = (url: string) =>
  URL.canParse(url) && isOnDomain(new URL(url).hostname, pictureHosts.unsplashImageHost)

function reachable(url: string | null, image: Shown): string | null {
  const source = shownSourceOf(image)?.toLowerCase()
  if (!url || standsHere.test(url) || source === 'unsplash' || isOnPhotoService(url)) return url
  return loadableUrl(url, { source, needsProxy: image.needsProxy })
}
