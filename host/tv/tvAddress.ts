import { isIP } from 'node:net'
import type { Lan, LanAddress } from '../../platform/lan'

/** True for an IP address or a plain host name. Account servers and AI apps could send other texts as addresses. */
export const isIpOrPlainHostName = (host: unknown): boolean =>
  typeof host === 'string' && (isIP(host) !== 0 || /^[a-z0-9.-]+$/i.test(host))

/**
 * The address for a connection to a port of a TV. Null if `host` is invalid, or if the simulated network has no such
 * TV.
 */
export function addressToConnectTo(lan: Lan, host: string, port: number): LanAddress | null {
  return isIpOrPlainHostName(host) ? lan.tcp(host, port) : null
}

const EVERY_ADDRESS = ['0.0.0.0', '::', '0:0:0:0:0:0:0:0']

/**
 * The address that a TV has reported for a connection. This is `knownIp` if the TV has reported none, or only a
 * placeholder such as 0.0.0.0.
 */
export function reportedHostOrKnown(reported: { ip?: unknown; host?: unknown }, knownIp: string): string {
  const host = reported.ip || reported.host
  return typeof host === 'string' && !EVERY_ADDRESS.includes(host) ? host : knownIp
}
