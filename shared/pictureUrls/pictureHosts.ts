/** Hosts whose pictures need special treatment. */
export const pictureHosts = {
  /** The Art Institute of Chicago. Its image service only answers requests from the account server's image proxy. */
  articDomain: 'artic.edu',
  unsplashImageHost: 'images.unsplash.com',
  /**
   * Photos of a collage from these hosts are downloaded through the image proxy, which identifies itself to the hosts
   * as they require.
   */
  domainsProxiedForCollages: ['wikimedia.org', 'wikipedia.org'],
  /** Hosts from which the page can load pictures directly: Unsplash and the server with users' uploads. */
  openDomains: ['unsplash.com', 'uploads.orvella.example'],
}

/** The path of the account server's image proxy. The picture's address is its parameter "url". */
export const IMAGE_PROXY_PATH = '/api/image-proxy'

/** The address for loading a picture through the image proxy of an account server. */
export const imageProxyUrl = (url: string, accountServer: string): string =>
  `${accountServer.replace(/\/+$/, '')}${IMAGE_PROXY_PATH}?url=${encodeURIComponent(url)}`

export const isHostOnDomain = (host: string, domain: string) =>
  host.toLowerCase() === domain || host.toLowerCase().endsWith(`.${domain}`)
