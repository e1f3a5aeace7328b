import { IMAGE_PROXY_PATH, imageProxyUrl, isOnDomain, pictureHosts } from './pictureHosts'

/**
 * The museum may need minutes to create a large picture that nobody has requested lately. The timeout is longer than
 * the proxy's own, so that the proxy's error message arrives before the download gives up.
 */
export const ARTIC_DOWNLOAD_TIMEOUT_MS = 300_000

function isMuseumUrl(url: string | null): boolean {
  if (!url || !URL.canParse(url)) return false
  const { hostname, pathname } = new URL(url)
  return isOnDomain(hostname, pictureHosts.museumDomain) && pathname.startsWith('/iiif/')
}

/** True for a picture from the museum's image service, also if the address leads through an image proxy. */
export function isArticImageUrl(rawUrl: unknown): boolean {
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return false
  const { pathname, searchParams } = new URL(rawUrl)
  return (
    isMuseumUrl(rawUrl) ||
    (pathname.replace(/\/+$/, '') === IMAGE_PROXY_PATH && isMuseumUrl(searchParams.get('url')))
  )
}

/**
 * Changes the address of a museum picture, so that it leads through the account server's proxy. Other addresses, and
 * those that already lead through a proxy, stay as they are.
 */
export const proxyArticImageUrl = (rawUrl: string, apiBaseUrl: string): string =>
  apiBaseUrl && isMuseumUrl(rawUrl) ? imageProxyUrl(rawUrl, apiBaseUrl) : rawUrl
