import { connect, type Socket } from 'node:net'
import { connect as connectSecurely } from 'node:tls'
import type { Lan } from '../../../platform/lan'
import { findTv } from '../tvAddress'

export interface SideSocketAddress {
  host: string
  port: number
  secured: boolean
}

export const isSecured = (secured: unknown): boolean => secured === true || secured === 'true'

/**
 * Opens one of the sockets over which a TV takes and gives pictures beside its art channel. Null when nothing can
 * be there.
 */
export function openSideSocket(lan: Lan, address: SideSocketAddress, connected?: () => void): Socket | null {
  const target = findTv(lan, address.host, address.port)
  if (!target) return null
  return address.secured
    ? connectSecurely({ ...target, rejectUnauthorized: false }, connected)
    : connect(target, connected)
}
