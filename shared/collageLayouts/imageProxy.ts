import { IMAGE_PROXY_PATH, isOnDomain, pictureHosts } from '../pictureHosts'

const MAX_WRAPPERS = 3

/**
 * The address behind the account server's image proxy. Recipes keep it, since each device reaches the proxy under
 * another base address.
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

/** The address that a device fetches, given its own account server's base address. */
export function toProxiedImageUrl(url: string | null | undefined, apiBaseUrl?: string | null): string | null {
  const address = unwrapImageProxyUrl(url)
  if (!address || !apiBaseUrl) return address || null
  const host = /^https?:\/\/([^/:?#]*)/i.exec(address)?.[1] ?? ''
  if (!pictureHosts.proxiedDomains.some((domain) => isOnDomain(host, domain))) return address
  return `${apiBaseUrl.replace(/\/+$/, '')}${IMAGE_PROXY_PATH}?url=${encodeURIComponent(address)}`
}
