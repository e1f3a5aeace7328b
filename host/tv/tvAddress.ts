import { isIP } from 'node:net'
import type { Lan, LanAddress } from '../../platform/lan'

/** Addresses also come from the account and from assistants: only an IP address or a plain host name is one. */
export const isTvAddress = (host: unknown): boolean =>
  typeof host === 'string' && (isIP(host) !== 0 || /^[a-z0-9.-]+$/i.test(host))

/** Where a connection to this port of a TV has to go, or null when nothing can answer there. */
export function findTv(lan: Lan, host: string, port: number): LanAddress | null {
  return isTvAddress(host) ? lan.tcp(host, port) : null
}

const EVERY_ADDRESS = ['0.0.0.0', '::', '0:0:0:0:0:0:0:0']

/** A TV that reports the address it listens on often names all of them; then its known one is meant. */
export function reachableHost(reported: { ip?: unknown; host?: unknown }, knownIp: string): string {
  const host = reported.ip || reported.host
  return typeof host === 'string' && !EVERY_ADDRESS.includes(host) ? host : knownIp
}
