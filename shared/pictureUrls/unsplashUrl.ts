import { isHostOnDomain, pictureHosts } from './pictureHosts'

/**
 * The address of an Unsplash photo says how the photo is cropped and reduced. Returns the address of the whole photo,
 * large enough for a TV, so that the user can crop it freely. Other addresses stay as they are.
 */
export function uncroppedUnsplashUrl(rawUrl: string): string {
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return rawUrl
  const url = new URL(rawUrl)
  if (!isHostOnDomain(url.hostname, pictureHosts.unsplashImageHost)) return rawUrl
  url.searchParams.set('fit', 'max')
  url.searchParams.delete('h')
  url.searchParams.delete('crop')
  url.searchParams.set('w', '4000')
  url.searchParams.set('q', '90')
  return url.href
}
