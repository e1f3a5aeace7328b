import { execFile } from 'node:child_process'
import { createSocket } from 'node:dgram'
import { readFile } from 'node:fs/promises'
import { isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Lan, LanUdpSocket } from '../lan'

/** The network that this computer is on. */
export function createRealLan(): Lan {
  return { kind: 'real', interfaces, tcp, openUdp, arp }
}

/** Returns this computer's IPv4 interfaces. Empty in a sandbox that doesn't allow reading them. */
function interfaces() {
  try {
    return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
      addresses
        .filter(({ family }) => family === 'IPv4')
        .map(({ address, netmask, internal }) => ({ name, address, netmask, internal })),
    )
  } catch {
    return []
  }
}

/**
 * Returns the address to connect to. Null unless `host` is an IP address or a host name: the account server and AI apps
 * can send any text as the address of a TV.
 */
function tcp(host: string, port: number) {
  return isIP(host) || /^[a-z0-9]([a-z0-9.-]*[a-z0-9])?$/i.test(host) ? { host, port } : null
}

async function openUdp(options: { broadcast: boolean; localAddress?: string }): Promise<LanUdpSocket> {
  const socket = createSocket('udp4')
  await new Promise<void>((resolve, reject) => {
    socket.once('error', reject)
    socket.bind({ port: 0, address: options.localAddress }, () => {
      socket.off('error', reject)
      resolve()
    })
  })
  // An error without a listener would end the process.
  socket.on('error', () => undefined)
  if (options.broadcast) allowBroadcast(socket)
  if (options.localAddress) socket.setMulticastInterface(options.localAddress)
  return {
    send: (data, to) =>
      new Promise((resolve, reject) =>
        socket.send(data, to.port, to.host, (error) => (error ? reject(error) : resolve())),
      ),
    onMessage: (listener) =>
      socket.on('message', (data, from) => listener(data, { host: from.address, port: from.port })),
    onError: (listener) => socket.on('error', listener),
    close: () => socket.close(),
  }
}

/** Some systems refuse broadcasts in a sandbox. Packets to a single address still work then. */
function allowBroadcast(socket: ReturnType<typeof createSocket>) {
  try {
    socket.setBroadcast(true)
  } catch {
    return
  }
}

async function arp(ip: string, timeoutMs: number): Promise<string> {
  if (!isIP(ip)) throw new Error('Not an IP address')
  // Many Linux systems have no command `arp`, or have it in a folder that isn't on the PATH of users. The system's
  // table can always be read.
  if (process.platform === 'linux') return lineInLinuxArpTable(await readFile('/proc/net/arp', 'utf8'), ip)
  const option = process.platform === 'win32' ? '-a' : '-n'
  return new Promise((resolve, reject) => {
    execFile('arp', [option, ip], { timeout: timeoutMs, windowsHide: true }, (error, output) =>
      error ? reject(error) : resolve(output),
    )
  })
}

/**
 * Returns the line about this address, or an empty text. Devices that haven't answered are also in the table, with the
 * flags 0x0 and a MAC address of zeros.
 *
 * @internal
 */
export function lineInLinuxArpTable(table: string, ip: string): string {
  const lines = table.split('\n').map((line) => line.split(/\s+/))
  return lines.find(([address, , flags]) => address === ip && flags !== '0x0')?.join(' ') ?? ''
}
