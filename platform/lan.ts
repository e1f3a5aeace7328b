/**
 * The one door to the home network. Nothing else in the application opens a way to a TV.
 *
 * `real` leads to the network of this computer; `simulated` into a home that runs on this machine, where an
 * ordinary-looking address stands for free loopback ports and every other address leads nowhere.
 */

export interface LanInterface {
  name: string
  address: string
  netmask: string
  internal: boolean
}

export interface LanAddress {
  host: string
  port: number
}

export interface LanUdpSocket {
  send(data: Uint8Array, to: LanAddress): Promise<void>
  onMessage(listener: (data: Uint8Array, from: LanAddress) => void): void
  onError(listener: (error: Error) => void): void
  close(): void
}

/** The time in a simulated home, which its page can set forward. */
export interface HomeClock {
  now(): number
  onSet(listener: () => void): void
}

export interface Lan {
  readonly kind: 'real' | 'simulated'
  readonly clock?: HomeClock
  /** IPv4 interfaces only; none when the system doesn't tell. */
  interfaces(): LanInterface[]
  /**
   * Where a TCP or HTTP connection to a TV's port has to go, or null when nothing can be there. Sockets and
   * requests are opened to the answer, never to the TV's own address.
   */
  tcp(host: string, port: number): LanAddress | null
  openUdp(options: { broadcast: boolean; localAddress?: string }): Promise<LanUdpSocket>
  /** The system's own text about one address in its ARP table. */
  arp(ip: string, timeoutMs: number): Promise<string>
}
