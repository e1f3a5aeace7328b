import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import type { ServerResponse } from 'node:http'

export interface Address {
  host: string
  port: number
}

/** A device with an address in the simulated home. */
export interface NetworkDevice {
  readonly ip: string
  readonly mac: string
  /** Maps the ports that the device has in the home network to ports on this computer's loopback address. */
  readonly ports: Record<string, number>
  receiveDatagram(datagram: Buffer, port: number, answer: (data: Buffer) => void): void
}

type Deliver = (datagram: Buffer, from: Address) => void

const COMPUTER = { name: 'eth0', address: '192.168.77.10', netmask: '255.255.255.0', internal: false }
const EVERYONE = ['255.255.255.255', '192.168.77.255']
const SSDP_GROUP = '239.255.255.250'
const SSDP_PORT = 1900

/**
 * The network of the simulated home. An application in the same process uses `lan`. Other processes get a map of all
 * devices from `streamMap`, and send their datagrams to the map's `udpPort`. Each datagram starts with a line of JSON.
 * In requests, `to` is the receiver's address, and `broadcast` says whether the datagram may be a broadcast. In
 * answers, `from` is the sender's address.
 */
export class HomeNetwork {
  private readonly hosts = new Set<NetworkDevice>()
  private readonly followers = new Set<ServerResponse>()
  private readonly socket = createSocket('udp4')
  private port = 0
  private lastLine = ''
  private clockAhead = 0
  private readonly clockWatchers: (() => void)[] = []

  readonly lan = {
    kind: 'simulated' as const,
    clock: {
      now: () => this.now(),
      onSet: (listener: () => void) => void this.clockWatchers.push(listener),
    },
    interfaces: () => [COMPUTER],
    tcp: (host: string, port: number): Address | null => {
      const found = this.find(host)
      return found ? { host: '127.0.0.1', port: found.ports[port] ?? port } : null
    },
    openUdp: (options: { broadcast: boolean; localAddress?: string }) =>
      Promise.resolve(this.openUdp(options.broadcast)),
    arp: (ip: string, _timeoutMs: number) => Promise.resolve(this.arpText(ip)),
  }

  async open() {
    this.socket.bind(0, '127.0.0.1')
    await once(this.socket, 'listening')
    this.port = this.socket.address().port
    this.socket.on('message', (datagram, sender) => {
      const end = datagram.indexOf('\n')
      const { to, broadcast } = JSON.parse(datagram.toString('utf8', 0, end)) as {
        to: Address
        broadcast: boolean
      }
      this.deliver(datagram.subarray(end + 1), to, broadcast, (data, from) => {
        const header = Buffer.from(`${JSON.stringify({ from })}\n`)
        if (this.port) this.socket.send([header, data], sender.port, sender.address)
      })
    })
  }

  close() {
    this.port = 0
    this.socket.close()
    for (const follower of this.followers) follower.destroy()
    this.followers.clear()
  }

  addDevice(host: NetworkDevice) {
    this.hosts.add(host)
    this.announceChanges()
  }

  /** The time on the home's clock, which can be ahead of the computer's clock. */
  now(): number {
    return Date.now() + this.clockAhead
  }

  /**
   * Sets the clock forward to a time of day, such as "07:59". If the time has already passed today, the clock moves to
   * tomorrow.
   */
  advanceClockTo(timeOfDay: string) {
    const [hours = 0, minutes = 0] = timeOfDay.split(':').map(Number)
    const moment = new Date(this.now())
    moment.setHours(hours, minutes, 0, 0)
    if (moment.getTime() <= this.now()) moment.setDate(moment.getDate() + 1)
    this.clockAhead = moment.getTime() - Date.now()
    this.announceChanges()
    this.clockWatchers.forEach((watcher) => watcher())
  }

  /** Sends a new map to all clients if it has changed, for example because a TV has another address. */
  announceChanges() {
    const line = this.mapLine()
    if (line === this.lastLine) return
    this.lastLine = line
    for (const follower of this.followers) follower.write(line)
  }

  /**
   * Sends a map to a client, with the home's devices and its clock. Sends a new map after every change, until the
   * client disconnects.
   */
  streamMap(response: ServerResponse) {
    response.writeHead(200, { 'content-type': 'application/x-ndjson' })
    response.write(this.mapLine())
    this.followers.add(response)
    response.on('close', () => this.followers.delete(response))
  }

  private mapLine() {
    const hosts = Object.fromEntries(
      [...this.hosts].map((host) => [host.ip, { ports: host.ports, arp: this.arpText(host.ip) }]),
    )
    return `${JSON.stringify({ interfaces: [COMPUTER], udpPort: this.port, hosts, clockAhead: this.clockAhead })}\n`
  }

  private find(ip: string) {
    return [...this.hosts].find((host) => host.ip === ip)
  }

  private arpText(ip: string) {
    const host = this.find(ip)
    return host
      ? `Address                  HWtype  HWaddress           Flags Mask            Iface\n` +
          `${ip.padEnd(24)} ether   ${host.mac}   C                     ${COMPUTER.name}\n`
      : `${ip} (${ip}) -- no entry\n`
  }

  private openUdp(broadcast: boolean) {
    const listeners: Deliver[] = []
    let open = true
    return {
      send: (data: Uint8Array, to: Address) => {
        this.deliver(Buffer.from(data), to, broadcast, (answer, from) =>
          setImmediate(() => {
            if (open) listeners.forEach((listener) => listener(answer, from))
          }),
        )
        return Promise.resolve()
      },
      onMessage: (listener: Deliver) => void listeners.push(listener),
      onError: (_listener: (error: Error) => void) => undefined,
      close: () => {
        open = false
      },
    }
  }

  private deliver(datagram: Buffer, to: Address, broadcast: boolean, answer: Deliver) {
    const all = (EVERYONE.includes(to.host) && broadcast) || (to.host === SSDP_GROUP && to.port === SSDP_PORT)
    for (const host of this.hosts) {
      if (!all && host.ip !== to.host) continue
      const from = { host: host.ip, port: to.port }
      host.receiveDatagram(datagram, to.port, (data) => answer(data, from))
    }
  }
}
