import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net'
import tls from 'node:tls'

/**
 * How long each address of a website has to answer. Node.js gives up an address after 250 ms by default, and then tries
 * the website's other ones, which can't be reached in homes without IPv6. But a connection takes longer if its first
 * packet is lost, or while another program in the home uploads files.
 */
const ADDRESS_MS = 2000

/** Node.js has these functions since its versions 22.19 and 24.5. */
interface Certificates {
  getCACertificates?(from: 'default' | 'system'): string[]
  setDefaultCACertificates?(certificates: string[]): void
}

/**
 * Makes `fetch` reach websites that browsers on this computer reach, too: over slow connections, and through virus
 * scanners. Many virus scanners read all connections, and replace the websites' certificates by their own. Browsers
 * accept these, because the system does, but by default, Node.js only accepts those of public authorities.
 */
export function reachWebsitesLikeBrowsers(): void {
  setDefaultAutoSelectFamilyAttemptTimeout(ADDRESS_MS)
  const { fetch } = globalThis
  let knowsCertificatesOfSystem = false
  globalThis.fetch = async (...request) => {
    try {
      return await fetch(...request)
    } catch (error) {
      if (!isUnknownCertificate(error)) throw error
      // Reading the system's certificates takes a moment, so this isn't done at the start.
      if (!knowsCertificatesOfSystem) acceptCertificatesOfSystem()
      knowsCertificatesOfSystem = true
      // The request can be repeated, because the connection failed before the website got it.
      return fetch(...request)
    }
  }
}

function acceptCertificatesOfSystem(): void {
  const { getCACertificates: list, setDefaultCACertificates: accept } = tls as typeof tls & Certificates
  if (list && accept) accept([...list('default'), ...list('system')])
}

const isUnknownCertificate = (error: unknown) =>
  /ISSUER_CERT|LEAF_SIGNATURE|SELF_SIGNED_CERT/.test(
    ((error as Error).cause as NodeJS.ErrnoException | undefined)?.code ?? '',
  )
