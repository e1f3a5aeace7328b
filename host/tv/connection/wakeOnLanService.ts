import type { Lan, LanInterface } from '../../../platform/lan'
import type { TvRecord } from '../../../shared/bridge/tv'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import type { BreadcrumbService } from '../../storage/breadcrumbService'
import { isObject, type JsonObject } from '../../../shared/jsonObject'
import { tvKeyOf, type TvIdentity, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { withTvKeyRenamed } from '../withTvKeyRenamed'
import type { WakeReason } from '../wakeReason'

/**
 * The name comes from earlier versions, which stored the MAC addresses by the TVs' IP addresses. Now they are stored by
 * the TVs' keys.
 */
const STORAGE_KEY = 'tv_mac_by_ip'
const WAKE_PORT = 9
const ARP_TIMEOUT_MS = 4000
/** The pause between two wake-up packets. Packets get lost, above all on Wi-Fi. */
const REPEAT_MS = 3000

/**
 * Wakes sleeping TVs. This requires their MAC addresses, which are read from the computer's ARP table while a TV is
 * connected. If the system forbids reading the table or sending broadcasts, TVs may stay asleep, but nothing else
 * fails.
 */
export class WakeOnLanService {
  constructor(
    private readonly lan: Lan,
    private readonly storage: Pick<AtomicStorageService, 'view' | 'atomicWrite'>,
    private readonly breadcrumbs: Pick<BreadcrumbService, 'addBreadcrumbWithStorage'>,
  ) {}

  getMac(tv: TvIdentity): string | null {
    const [known, tvKey] = [this.storedMacs(), tvKeyOf(tv) ?? '']
    return Object.hasOwn(known, tvKey) ? normalizeMac(known[tvKey]) : null
  }

  rememberMac(tv: TvIdentity, mac: unknown): string | null {
    const canonical = normalizeMac(mac)
    const tvKey = tvKeyOf(tv)
    if (!tvKey || !canonical) return null
    if (this.storedMacs()[tvKey] !== canonical)
      void this.storeMacs({ ...this.storedMacs(), [tvKey]: canonical })
    return canonical
  }

  /** Moves a TV's MAC address to its new key. */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    await this.storeMacs(withTvKeyRenamed(this.storedMacs(), from, to))
  }

  async resolveAndRememberMac(tv: TvIdentity): Promise<string | null> {
    if (!tv.ip) return null
    try {
      return this.rememberMac(tv, firstMacInArpOutput(await this.lan.arp(tv.ip, ARP_TIMEOUT_MS)))
    } catch {
      return null
    }
  }

  /**
   * Sends wake-up packets in the background, until the returned function is called. Does nothing if the TV's MAC
   * address isn't known.
   */
  wake(tv: TvRecord, reason: WakeReason): () => void {
    const mac = this.getMac(tv)
    if (!mac) return () => {}
    void this.breadcrumbs.addBreadcrumbWithStorage({
      message: `Switches ${tvNameOf(tv)} on: ${reason.text}`,
      level: 'info',
      category: 'tv.wake',
    })
    const send = () => void this.sendPacket(magicPacket(mac), tv.ip).catch(() => {})
    send()
    const timer = setInterval(send, REPEAT_MS)
    return () => clearInterval(timer)
  }

  private async sendPacket(packet: Buffer, ip: string): Promise<void> {
    const addresses = wakeAddresses(this.lan.interfaces(), ip)
    const socket = await this.lan.openUdp({ broadcast: true })
    await Promise.allSettled(addresses.map((host) => socket.send(packet, { host, port: WAKE_PORT })))
    socket.close()
  }

  private storeMacs(macs: JsonObject): Promise<boolean> {
    return this.storage.atomicWrite(STORAGE_KEY, macs)
  }

  private storedMacs(): JsonObject {
    return this.storage.view<JsonObject>(STORAGE_KEY, isObject) ?? {}
  }
}

/**
 * Converts a MAC address to the form a4:30:7a:0b:1c:2d. Systems write it differently, and macOS omits leading zeros.
 * Null if `value` is no MAC address.
 */
export function normalizeMac(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const octets = value.split(/[:-]/)
  const digits = (octets.length === 6 ? octets.map((octet) => octet.padStart(2, '0')).join('') : value)
    .replace(/[^\da-f]/gi, '')
    .toLowerCase()
  return digits.length === 12 ? digits.match(/../g)!.join(':') : null
}

export const firstMacInArpOutput = (arpOutput: string): string | null =>
  /(?<![\da-f:-])[\da-f]{1,2}([:-][\da-f]{1,2}){5}(?![\da-f:-])/i.exec(arpOutput)?.[0] ?? null

/** A wake-up packet is six bytes of 255, followed by the MAC address sixteen times. */
function magicPacket(mac: string): Buffer {
  const address = Buffer.from(mac.replaceAll(':', ''), 'hex')
  return Buffer.concat([Buffer.alloc(6, 0xff), ...Array<Buffer>(16).fill(address)])
}

/**
 * The addresses that get the wake-up packet. They include the TV's own address, because some networks block broadcasts.
 */
function wakeAddresses(interfaces: LanInterface[], tvIp: string): string[] {
  const broadcasts = interfaces
    .filter(({ internal, netmask }) => !internal && netmask)
    .flatMap(({ address, netmask }) => broadcastAddress(address, netmask) ?? [])
  return [...new Set(['255.255.255.255', ...broadcasts, tvIp])]
}

function broadcastAddress(address: string, netmask: string): string | null {
  const mask = netmask.split('.').map(Number)
  const octets = address.split('.').map(Number)
  if (octets.length !== 4 || mask.length !== 4) return null
  return octets.map((octet, i) => (octet & mask[i]!) | (~mask[i]! & 0xff)).join('.')
}
