import { isArticImageUrl } from '../../shared/articUrl'
import { IMAGE_PROXY_PATH, isOnDomain, pictureHosts } from '../../shared/pictureHosts'
import { accountServerHosts, accountServerOrigin } from './account/accountServer'

const mostWrappers = 5

/** The address for loading a picture through the account server's image proxy. It never contains the proxy twice. */
export function toProxiedUrl(url: string | null | undefined): string | null {
  if (!url) return null
  let address = url
  for (let step = 0; step < mostWrappers; step++) {
    const inner = wrappedBy(address)
    if (!inner) break
    address = inner
  }
  return `${accountServerOrigin()}${IMAGE_PROXY_PATH}?url=${encodeURIComponent(address)}`
}

/** The address from which the page loads a picture. Most websites only give their pictures to the proxy. */
export function toDisplayImageUrl(url: string | null | undefined): string | null {
  if (!url) return null
  if (/^(local-file:\/\/|data:|blob:)/.test(url) || !URL.canParse(url)) return url
  const { hostname } = new URL(url)
  return pictureHosts.openDomains.some((domain) => isOnDomain(hostname, domain)) ? url : toProxiedUrl(url)
}

/**
 * Routes pictures from artic.edu through the proxy, because they can't be loaded directly. Returns others unchanged.
 */
export function routeArticImageUrl<T extends string | null | undefined>(url: T): T | string | null {
  return isArticImageUrl(url) ? toProxiedUrl(url) : url
}

function wrappedBy(address: string): string | null {
  if (!URL.canParse(address)) return null
  const { host, pathname, searchParams } = new URL(address)
  const isProxy = accountServerHosts().includes(host) && pathname.replace(/\/+$/, '') === IMAGE_PROXY_PATH
  return isProxy ? searchParams.get('url') : null
}
