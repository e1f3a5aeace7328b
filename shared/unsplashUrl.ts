import { isOnDomain, pictureHosts } from './pictureHosts'

/**
 * The catalogue names pictures cropped to one orientation. This asks for the whole picture, large enough for the
 * panel, so that later crops start from all of it.
 */
export function normalizeUnsplashSourceUrl(rawUrl: string): string {
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return rawUrl
  const url = new URL(rawUrl)
  if (!isOnDomain(url.hostname, pictureHosts.unsplashImageHost)) return rawUrl
  url.searchParams.set('fit', 'max')
  url.searchParams.delete('h')
  url.searchParams.delete('crop')
  url.searchParams.set('w', '4000')
  url.searchParams.set('q', '90')
  return url.href
}
