/** Where picture addresses need special care. Tests put the hosts of the simulated home here. */
export const pictureHosts = {
  /** Art Institute of Chicago: its image service answers only through the account server's image proxy. */
  museumDomain: 'artic.edu',
  unsplashImageHost: 'images.unsplash.com',
  /** The account server hands these out behind its image proxy, which identifies itself to them. */
  proxiedDomains: ['wikimedia.org', 'wikipedia.org'],
  /** A page may load their pictures itself: the photo service, and what users have uploaded. */
  openDomains: ['unsplash.com', 'uploads.orvella.example'],
}

/** The account server's image proxy; it takes the address in its parameter "url". */
export const IMAGE_PROXY_PATH = '/api/image-proxy'

export const isOnDomain = (host: string, domain: string) =>
  host.toLowerCase() === domain || host.toLowerCase().endsWith(`.${domain}`)
