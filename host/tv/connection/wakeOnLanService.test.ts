import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Lan, LanAddress } from '../../../platform/lan'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import type { Breadcrumb } from '../../storage/breadcrumbService'
import { testStore } from '../../storage/testStore'
import { firstMacInArpOutput, normalizeMac, WakeOnLanService } from './wakeOnLanService'
import { newWakeReason } from '../wakeReason'

const IP = '192.168.77.21'

let storage: AtomicStorageService

beforeEach(() => {
  storage = testStore()
})

afterEach(() => {
  vi.restoreAllMocks()
})

const logged: string[] = []
const breadcrumbs = {
  async addBreadcrumbWithStorage(breadcrumb: Breadcrumb) {
    logged.push(breadcrumb.message)
    return { ...breadcrumb, timestamp: '', platform: '', arch: '' }
  },
}

const lanWith = (parts: Partial<Lan>): Lan => ({
  kind: 'simulated',
  interfaces: () => [],
  tcp: () => null,
  openUdp: () => Promise.reject(new Error('refused')),
  arp: () => Promise.reject(new Error('refused')),
  ...parts,
})

test.each([
  ['Windows', '  192.168.77.21         A4-30-7A-0B-1C-2D     dynamic', 'a4:30:7a:0b:1c:2d'],
  ['macOS', '? (192.168.77.21) at 0:1e:c2:3:a0:9 on en0 ifscope [ethernet]', '00:1e:c2:03:a0:09'],
  ['Linux', '192.168.77.21  ether  a4:30:7a:0b:1c:2d  C  eth0', 'a4:30:7a:0b:1c:2d'],
  ['an unfinished entry', '? (192.168.77.21) at (incomplete) on en0 ifscope [ethernet]', null],
  ['another address', 'fe80:0:0:0:a4:30:7a:b on eth0', null],
])('the MAC address in an ARP table: %s', (_system, output, mac) => {
  expect(normalizeMac(firstMacInArpOutput(output))).toBe(mac)
})

test('MAC addresses are stored for each TV, and written only when they are new', async () => {
  const arp = vi.fn(async (ip: string) => `${ip} ether a4:30:7a:0b:1c:${ip.slice(-2)} C eth0`)
  const waker = new WakeOnLanService(lanWith({ arp }), storage, breadcrumbs)
  const write = vi.spyOn(storage, 'atomicWrite')
  await Promise.all([IP, '192.168.77.22', IP].map((ip) => waker.resolveAndRememberMac({ ip })))
  expect(write).toHaveBeenCalledTimes(2)
  expect([waker.getMac({ ip: IP }), waker.getMac({ ip: '192.168.77.22' })]).toEqual([
    'a4:30:7a:0b:1c:21',
    'a4:30:7a:0b:1c:22',
  ])
})

test.each([[['a list']], [{ [IP]: 'no address' }], [{ [IP]: 7 }]])(
  'no wake-up packet is sent if the stored MAC addresses are invalid: %j',
  async (stored) => {
    await storage.atomicWrite('tv_mac_by_ip', stored)
    const openUdp = vi.fn<Lan['openUdp']>()
    const waker = new WakeOnLanService(lanWith({ openUdp }), storage, breadcrumbs)
    waker.wake({ ip: IP }, newWakeReason('a person opens its screen'))()
    expect(openUdp).not.toHaveBeenCalled()
  },
)

test('the wake-up packet goes to every network of the computer and then to the TV, and the log says why', async () => {
  const sent: LanAddress[] = []
  const closed = new Promise<void>((resolve) => {
    const socket = {
      send: async (data: Uint8Array, to: LanAddress) => {
        expect(data).toHaveLength(102)
        sent.push(to)
        if (to.host === '255.255.255.255') throw new Error('refused')
      },
      onMessage: () => {},
      onError: () => {},
      close: resolve,
    }
    const network = (address: string, netmask: string, internal = false) => ({
      name: 'eth0',
      address,
      netmask,
      internal,
    })
    const interfaces = () => [
      network('127.0.0.1', '255.0.0.0', true),
      network('192.168.1.5', '255.255.255.0'),
      network('192.168.1.6', '255.255.255.0'),
      network('10.0.5.7', '255.255.0.0'),
      network('10.0.5.7', ''),
    ]
    const waker = new WakeOnLanService(
      lanWith({ interfaces, openUdp: async () => socket }),
      storage,
      breadcrumbs,
    )
    waker.rememberMac({ ip: '192.168.1.20' }, 'A4-30-7A-0B-1C-2D')
    waker.wake({ ip: '192.168.1.20', name: 'Salon' }, newWakeReason('a person opens its screen'))()
    expect(sent).toEqual([])
  })
  await closed
  expect(logged).toEqual(['Switches Salon on: a person opens its screen'])
  expect(sent.map(({ host }) => host)).toEqual([
    '255.255.255.255',
    '192.168.1.255',
    '10.0.255.255',
    '192.168.1.20',
  ])
  expect(new Set(sent.map(({ port }) => port))).toEqual(new Set([9]))
})
