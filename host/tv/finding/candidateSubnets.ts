import type { LanInterface } from '../../../platform/lan'

export interface CandidateSubnet {
  interfaceName: string
  address: string
  /** The address without its last octet. */
  subnet: string
  reason?: string
}

export const FALLBACK_SUBNET: CandidateSubnet = {
  interfaceName: 'fallback',
  address: '192.168.1.1',
  subnet: '192.168.1',
  reason: 'No viable private IPv4 interface detected; using default fallback subnet.',
}

/**
 * Interfaces that lead to no TV, for example those of tunnels, containers and virtual machines. "lo" only matches as a
 * whole name, because Windows may call the wired interface "Local Area Connection".
 */
const VIRTUAL = /^(awdl|bridge|docker|gif|llw|lo\d*$|stf|utun|vboxnet|vmnet)/i
const PRIVATE = /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/
/**
 * How the names of wired and wireless interfaces begin. Networks whose interface matches an earlier entry are searched
 * first.
 */
const LIKELY = ['en', 'eth', 'wlan', 'wifi']

/** The private networks that this computer is connected to, without duplicates and virtual networks. */
export function getCandidateSubnets(interfaces: readonly LanInterface[]): CandidateSubnet[] {
  const bySubnet = new Map<string, CandidateSubnet>()
  const viable = interfaces.filter(
    ({ name, address, internal }) => !internal && !VIRTUAL.test(name) && PRIVATE.test(address),
  )
  for (const { name, address } of viable.sort((left, right) => priority(left.name) - priority(right.name))) {
    const subnet = address.replace(/\.\d+$/, '')
    if (!bySubnet.has(subnet)) bySubnet.set(subnet, { interfaceName: name, address, subnet })
  }
  return [...bySubnet.values()]
}

function priority(name: string): number {
  const place = LIKELY.findIndex((start) => name.toLowerCase().startsWith(start))
  return place < 0 ? LIKELY.length : place
}
