import { IMAGE_PROXY_PATH, isOnDomain, pictureHosts } from './pictureHosts'

/**
 * The museum may take minutes to draw a large picture that nobody asked for lately. This outlasts the proxy's own
 * limit, so that the proxy reports a failure, not the download.
 */
export const ARTIC_DOWNLOAD_TIMEOUT_MS = 300_000

function isMuseumUrl(url: string | null): boolean {
  if (!url || !URL.canParse(url)) return false
  const { hostname, pathname } = new URL(url)
  return isOnDomain(hostname, pictureHosts.museumDomain) && pathname.startsWith('/iiif/')
}

/** True for a picture of the museum's image service, also behind the image proxy of any server. */
export function isArticImageUrl(rawUrl: unknown): boolean {
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return false
  const { pathname, searchParams } = new URL(rawUrl)
  return (
    isMuseumUrl(rawUrl) ||
    (pathname.replace(/\/+$/, '') === IMAGE_PROXY_PATH && isMuseumUrl(searchParams.get('url')))
  )
}

/** The address through the account server's proxy. Any other address, an already proxied one too, stays as it is. */
export const proxyArticImageUrl = (rawUrl: string, apiBaseUrl: string): string =>
  apiBaseUrl && isMuseumUrl(rawUrl)
    ? `${apiBaseUrl}${IMAGE_PROXY_PATH}?url=${encodeURIComponent(rawUrl)}`
    : rawUrl
