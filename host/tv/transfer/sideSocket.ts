import { connect, type Socket } from 'node:net'
import { connect as connectSecurely } from 'node:tls'
import type { Lan } from '../../../platform/lan'
import { addressToConnectTo } from '../tvAddress'

export interface SideSocketAddress {
  host: string
  port: number
  secured: boolean
}

export const isTlsFlagSet = (secured: unknown): boolean => secured === true || secured === 'true'

/**
 * Opens a side socket: an extra connection to a TV over which it receives or sends one picture. Null if the address
 * can't be used.
 */
export function createSideSocket(
  lan: Lan,
  address: SideSocketAddress,
  connected?: () => void,
): Socket | null {
  const target = addressToConnectTo(lan, address.host, address.port)
  if (!target) return null
  return address.secured
    ? connectSecurely({ ...target, rejectUnauthorized: false }, connected)
    : connect(target, connected)
}
