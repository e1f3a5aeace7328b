import { IMAGE_PROXY_PATH, imageProxyUrl, isHostOnDomain, pictureHosts } from './pictureHosts'

/**
 * The Art Institute of Chicago (artic.edu) may need minutes to create a large picture. This timeout is longer than that
 * of the account server's image proxy, so that the proxy's error message arrives before the download is aborted.
 */
export const ARTIC_DOWNLOAD_TIMEOUT_MS = 300_000

function isDirectArticUrl(url: string | null): boolean {
  if (!url || !URL.canParse(url)) return false
  const { hostname, pathname } = new URL(url)
  return isHostOnDomain(hostname, pictureHosts.articDomain) && pathname.startsWith('/iiif/')
}

/** True for a picture from the Art Institute of Chicago, even if it is loaded through an image proxy. */
export function isArticImageUrl(rawUrl: unknown): boolean {
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return false
  const { pathname, searchParams } = new URL(rawUrl)
  return (
    isDirectArticUrl(rawUrl) ||
    (pathname.replace(/\/+$/, '') === IMAGE_PROXY_PATH && isDirectArticUrl(searchParams.get('url')))
  )
}

/**
 * Changes the address of a picture from the Art Institute of Chicago, so that the picture is loaded through the account
 * server's image proxy. Returns all other addresses unchanged, and also those that already use a proxy.
 */
export const proxyArticImageUrl = (rawUrl: string, apiBaseUrl: string): string =>
  apiBaseUrl && isDirectArticUrl(rawUrl) ? imageProxyUrl(rawUrl, apiBaseUrl) : rawUrl
