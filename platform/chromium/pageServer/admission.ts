import { timingSafeEqual } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'

const LOOPBACK = '127.0.0.1'

/**
 * Decides which requests the page's server accepts. The server can read the user's files, but every program and web
 * page on this computer can send requests to its port. So the page's requests need a cookie with the secret of this
 * run of Orvella, and the right host and origin.
 */
export class Admission {
  constructor(
    private readonly port: number,
    readonly secret: string,
    private readonly hostName = LOOPBACK,
  ) {}

  get origin(): string {
    return `http://${this.hostName}:${this.port}`
  }

  get cookieName(): string {
    return `orvella-${this.port}`
  }

  admits(headers: IncomingHttpHeaders, { requiresOrigin = false } = {}): boolean {
    return (
      this.hasOwnHostName(headers) &&
      // Web sockets and POST requests always have an origin. Other requests of the page often have none.
      (headers.origin === this.origin || (headers.origin === undefined && !requiresOrigin)) &&
      isAllowedFetchSite(headers['sec-fetch-site']) &&
      this.isSecret(readCookie(headers.cookie, this.cookieName))
    )
  }

  /**
   * Whether the request has the server's own host name. Another website could point its host name to this computer, and
   * its pages could then send requests to this server.
   */
  hasOwnHostName(headers: IncomingHttpHeaders): boolean {
    return headers.host === `${this.hostName}:${this.port}`
  }

  /**
   * Whether the request may come from a second copy of Orvella that was just started. Such a copy uses 127.0.0.1,
   * because it doesn't know the server's own host name.
   */
  mayBeFromSecondCopyOfOrvella(headers: IncomingHttpHeaders): boolean {
    return headers.host === `${LOOPBACK}:${this.port}` && headers.origin === undefined
  }

  isSecret(text: string | null | undefined): boolean {
    const given = Buffer.from(text ?? '')
    const expected = Buffer.from(this.secret)
    return given.length === expected.length && timingSafeEqual(given, expected)
  }
}

function isAllowedFetchSite(site: string | string[] | undefined): boolean {
  return site === undefined || site === 'same-origin' || site === 'none'
}

function readCookie(header: string | undefined, name: string): string | undefined {
  return header
    ?.split('; ')
    .find((pair) => pair.startsWith(`${name}=`))
    ?.slice(name.length + 1)
}
