import { isArticImageUrl } from '../../shared/pictureUrls/articUrl'
import type { Artwork } from '../../shared/artwork'
import { largePreviewUrlOf, sourceOfRecord, tileUrlOf } from '../../shared/artwork/artworkReaders'
import {
  IMAGE_PROXY_PATH,
  imageProxyUrl,
  isHostOnDomain,
  pictureHosts,
} from '../../shared/pictureUrls/pictureHosts'
import { accountServerHosts, accountServerOrigin } from './account/accountServer'

const mostWrappers = 5

/**
 * The address for loading a picture through the account server's image proxy. If `url` leads through the proxy already,
 * the proxy isn't added again.
 */
export function toProxiedUrl(url: string | null | undefined): string | null {
  if (!url) return null
  let address = url
  for (let step = 0; step < mostWrappers; step++) {
    const inner = addressInsideProxyUrl(address)
    if (!inner) break
    address = inner
  }
  return imageProxyUrl(address, accountServerOrigin())
}

/**
 * The address from which `Picture` loads a picture. Elsewhere, pass it to `loadableAddress`, because it may begin with
 * `local-file:`. Pictures on the web are loaded through the image proxy, unless their website lets any page load them.
 */
export function toDisplayImageUrl(
  url: string | null | undefined,
  { source }: Pick<Artwork, 'source'> = {},
): string | null {
  if (!url) return null
  return source === 'unsplash' || loadsDirectly(url) ? url : toProxiedUrl(url)
}

/**
 * Like `toDisplayImageUrl`, but only uses the proxy for pictures that are known to need it, because other pictures load
 * faster without it. Used for search results, AI paintings and large pictures.
 */
const toImageUrlAvoidingProxy = (url: string | null, image: Artwork): string | null =>
  image.needsProxy || sourceOfRecord(image)?.toLowerCase() === 'smithsonian' || isArticImageUrl(url)
    ? toDisplayImageUrl(url, image)
    : url

/** The `src` of a thumbnail for the component `Picture`. Elsewhere, pass the address to `loadableAddress`. */
export const thumbnailSrc = (image: Pick<Artwork, 'urls' | 'localPath' | 'source'>): string | null =>
  toDisplayImageUrl(tileUrlOf(image), image)

/** Like `thumbnailSrc`, but uses the proxy only if the picture is known to need it. */
export const thumbnailSrcAvoidingProxy = (image: Artwork): string | null =>
  toImageUrlAvoidingProxy(tileUrlOf(image), image)

/**
 * Whether only the thumbnail shows the picture's crop and mat. This is so for pictures that were framed on another
 * computer: their large version on the account is the whole original.
 */
export const isOnlyThumbnailFramed = ({ recipe, localPath }: Artwork): boolean =>
  Boolean(recipe) && !localPath

/** The `src` of the large version for the component `Picture`. See `isOnlyThumbnailFramed`. */
export const largePictureSrc = (image: Artwork): string | null =>
  toImageUrlAvoidingProxy(largePreviewUrlOf(image), image)

function loadsDirectly(url: string): boolean {
  if (/^(local-file:\/\/|data:|blob:)/.test(url) || !URL.canParse(url)) return true
  const { hostname } = new URL(url)
  return pictureHosts.openDomains.some((domain) => isHostOnDomain(hostname, domain))
}

function addressInsideProxyUrl(address: string): string | null {
  if (!URL.canParse(address)) return null
  const { host, pathname, searchParams } = new URL(address)
  const isProxy = accountServerHosts().includes(host) && pathname.replace(/\/+$/, '') === IMAGE_PROXY_PATH
  return isProxy ? searchParams.get('url') : null
}
