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

/** The time in a simulated home. It can be set forward on the home's control page. */
export interface HomeClock {
  now(): number
  onSet(listener: () => void): void
}

/**
 * The only way to the home network. All connections to TVs must use this. `real` is the network of this computer.
 * `simulated` is a home with simulated TVs, which runs on this computer. Its TVs have ordinary addresses, which are
 * mapped to free ports of 127.0.0.1. In a simulated home, no other addresses can be reached.
 */
export interface Lan {
  readonly kind: 'real' | 'simulated'
  readonly clock?: HomeClock
  /** This computer's IPv4 interfaces. Empty if the system doesn't allow reading them. */
  interfaces(): LanInterface[]
  /**
   * Returns the address to connect to for a port of a TV, or null if nothing can answer there. Never connect to the
   * TV's own address, because a simulated TV can't be reached there.
   */
  tcp(host: string, port: number): LanAddress | null
  openUdp(options: { broadcast: boolean; localAddress?: string }): Promise<LanUdpSocket>
  /**
   * Returns what the system's ARP table says about an address, as text. If the system knows the device, the text
   * contains its MAC address.
   */
  arp(ip: string, timeoutMs: number): Promise<string>
}
