import { timingSafeEqual } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'

const LOOPBACK = '127.0.0.1'

/**
 * The page's server can read the user's disk, and every program and web page on this machine can reach its
 * port. Only this run's own pages get in: they carry the secret as a cookie, name the server as their host, and
 * come from its origin.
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

  admits(headers: IncomingHttpHeaders, { fromScript = false } = {}): boolean {
    return (
      this.isAddressed(headers) &&
      // Scripts always name their origin; pictures, styles and typed addresses don't.
      (headers.origin === this.origin || (headers.origin === undefined && !fromScript)) &&
      isSameSender(headers['sec-fetch-site']) &&
      this.isSecret(cookie(headers.cookie, this.cookieName))
    )
  }

  /** A name that leads here from elsewhere would make another site's page look like ours. */
  isAddressed(headers: IncomingHttpHeaders): boolean {
    return headers.host === `${this.hostName}:${this.port}`
  }

  /** Another launch of the application doesn't know by which name browsers come. */
  isKnock(headers: IncomingHttpHeaders): boolean {
    return headers.host === `${LOOPBACK}:${this.port}` && headers.origin === undefined
  }

  isSecret(text: string | null | undefined): boolean {
    const given = Buffer.from(text ?? '')
    const expected = Buffer.from(this.secret)
    return given.length === expected.length && timingSafeEqual(given, expected)
  }
}

function isSameSender(site: string | string[] | undefined): boolean {
  return site === undefined || site === 'same-origin' || site === 'none'
}

function cookie(header: string | undefined, name: string): string | undefined {
  return header
    ?.split('; ')
    .find((pair) => pair.startsWith(`${name}=`))
    ?.slice(name.length + 1)
}
