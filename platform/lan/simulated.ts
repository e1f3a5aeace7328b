import { createSocket } from 'node:dgram'
import { get, type ClientRequest } from 'node:http'
import { createInterface } from 'node:readline'
import type { Lan, LanAddress, LanInterface, LanUdpSocket } from '../lan'

/**
 * A simulated home's description of its network. The home sends this as a line of JSON when a client requests "/lan",
 * and sends another line after each change.
 */
interface HomeMap {
  /** The network interfaces that this computer has in the home. */
  interfaces: LanInterface[]
  /**
   * The port of 127.0.0.1 for all UDP packets to the home. Each packet begins with a line of JSON, `{"to": LanAddress,
   * "broadcast": boolean}`. Packets from the home begin with `{"from": LanAddress}`.
   */
  udpPort: number
  /**
   * The devices, by address. `ports` maps a device's ports to those of 127.0.0.1. A port that isn't in `ports` has the
   * same number on 127.0.0.1.
   */
  hosts: Record<string, { ports: Record<string, number>; arp: string }>
  /** How far the home's clock has been set forward, in milliseconds. */
  clockAhead?: number
}

export interface SimulatedLan extends Lan {
  close(): void
}

const RETRY_MS = 1000
const EMPTY: HomeMap = { interfaces: [], udpPort: 0, hosts: {} }

/**
 * Connects to the simulated home at an address such as "http://127.0.0.1:40000". The home may run in another process.
 * While no home runs there, the network is empty. A home that starts later is found automatically. With null, the
 * network stays empty.
 */
export async function connectToSimulatedLan(homeAddress: string | null): Promise<SimulatedLan> {
  let map = EMPTY
  let clockAhead = 0
  const clockWatchers: (() => void)[] = []
  let closed = false
  let request: ClientRequest | undefined
  let retry: NodeJS.Timeout | undefined

  function listenToHome(settled: () => void) {
    const onConnectionLost = () => {
      map = EMPTY
      settled()
      clearTimeout(retry)
      if (!closed) retry = setTimeout(() => listenToHome(() => undefined), RETRY_MS).unref()
    }
    request = get(`${homeAddress}/lan`, (response) => {
      response.on('error', onConnectionLost).on('close', onConnectionLost)
      const lines = createInterface({ input: response })
      lines.on('error', () => undefined)
      lines.on('line', (line) => {
        map = JSON.parse(line) as HomeMap
        settled()
        if (map.clockAhead !== undefined && map.clockAhead !== clockAhead) {
          clockAhead = map.clockAhead
          clockWatchers.forEach((watcher) => watcher())
        }
        // Without this, the open connection to the simulated home would keep the process running.
        response.socket.unref()
      })
    })
    request.on('error', onConnectionLost)
  }
  if (homeAddress) await new Promise<void>(listenToHome)

  return {
    kind: 'simulated',
    clock: {
      now: () => Date.now() + clockAhead,
      onSet: (listener) => void clockWatchers.push(listener),
    },
    interfaces: () => map.interfaces,
    tcp(host, port) {
      const found = Object.hasOwn(map.hosts, host) && map.hosts[host]
      return found ? { host: '127.0.0.1', port: found.ports[port] ?? port } : null
    },
    openUdp: ({ broadcast }) => openUdp(() => map.udpPort, broadcast),
    arp: (ip) => Promise.resolve(map.hosts[ip]?.arp ?? `${ip} -- no entry\n`),
    close() {
      closed = true
      clearTimeout(retry)
      request?.destroy()
    },
  }
}

async function openUdp(homePort: () => number, broadcast: boolean): Promise<LanUdpSocket> {
  const socket = createSocket('udp4')
  await new Promise<void>((resolve) => socket.bind(0, '127.0.0.1', resolve))
  socket.on('error', () => undefined)
  return {
    async send(data, to) {
      const port = homePort()
      if (!port) return
      const header = Buffer.from(`${JSON.stringify({ to, broadcast })}\n`)
      await new Promise<void>((resolve, reject) =>
        socket.send([header, data], port, '127.0.0.1', (error) => (error ? reject(error) : resolve())),
      )
    },
    onMessage(listener) {
      socket.on('message', (datagram) => {
        const end = datagram.indexOf('\n')
        const { from } = JSON.parse(datagram.toString('utf8', 0, end)) as { from: LanAddress }
        listener(datagram.subarray(end + 1), from)
      })
    },
    onError: (listener) => socket.on('error', listener),
    close: () => socket.close(),
  }
}
