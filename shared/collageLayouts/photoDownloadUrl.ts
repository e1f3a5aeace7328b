import { IMAGE_PROXY_PATH, imageProxyUrl, isHostOnDomain, pictureHosts } from '../pictureUrls/pictureHosts'

const MAX_WRAPPERS = 3

/**
 * Removes the address of the account server's image proxy from a picture's address. Recipes store the original address,
 * because the proxy may have another address on another device.
 */
export function unwrapImageProxyUrl<T>(url: T): T | string {
  let address: T | string = url
  for (let step = 0; step < MAX_WRAPPERS && typeof address === 'string'; step++) {
    const inner = readProxiedUrl(address)
    if (inner === null) break
    address = inner
  }
  return address
}

function readProxiedUrl(url: string): string | null {
  const queryStart = url.indexOf('?')
  if (queryStart < 0 || !url.slice(0, queryStart).endsWith(IMAGE_PROXY_PATH)) return null
  const encoded = /(?:^|&)url=([^&]+)/.exec(url.slice(queryStart + 1))?.[1]
  if (!encoded) return null
  try {
    return decodeURIComponent(encoded)
  } catch {
    return null
  }
}

/**
 * Returns the address from which this device downloads a picture. Pictures from some servers are downloaded through the
 * account server.
 */
export function collagePhotoDownloadUrl(
  url: string | null | undefined,
  apiBaseUrl?: string | null,
): string | null {
  const address = unwrapImageProxyUrl(url)
  if (!address || !apiBaseUrl) return address || null
  const host = /^https?:\/\/([^/:?#]*)/i.exec(address)?.[1] ?? ''
  if (!pictureHosts.domainsProxiedForCollages.some((domain) => isHostOnDomain(host, domain))) return address
  return imageProxyUrl(address, apiBaseUrl)
}
