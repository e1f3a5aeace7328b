import { setTimeout as pause } from 'node:timers/promises'
import type { Lan } from '../../../platform/lan'
import type { DiscoveredTv, ScanProgress } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { FALLBACK_SUBNET, getCandidateSubnets, type CandidateSubnet } from './candidateSubnets'
import { toDiscoveredTv, fetchDeviceInfoOrThrow, deviceTypeOf } from './discoveredTv'
import { mayHaveArtMode } from './mayHaveArtMode'
import type { DiscoveryLog } from './discoveryLog'
import type { JsonObject } from '../../../shared/jsonObject'
import { SsdpSearch, type SsdpResponse } from './ssdpSearch'

export interface DiscoveryTimeLimits {
  /** How long TVs have to answer an SSDP request. */
  ssdp: number
  /** How long a device has to send its device information. */
  deviceInformation: number
}

export interface TvSearchContext {
  lan: Lan
  log: DiscoveryLog['logDiscovery']
  limits: DiscoveryTimeLimits
  found(tv: DiscoveredTv): void
  progress(progress: ScanProgress): void
}

export interface SearchResult {
  tvs: DiscoveredTv[]
  ssdp: { responseCount: number; samsungResponseCount: number; addedCount: number }
  scan: ScanCounts & { subnetCount: number; totalHosts: number; subnets: (CandidateSubnet & ScanCounts)[] }
}

interface ScanCounts {
  scannedHosts: number
  connectedHosts: number
  frameTvCount: number
  nonFrameCount: number
}

type ProbeResult = 'found' | 'duplicate' | 'non_frame' | 'no_response'

const SEARCH_TARGET = 'urn:samsung.com:device:RemoteControlReceiver:1'
const HOSTS_PER_SUBNET = 254

const noHosts: ScanCounts = { scannedHosts: 0, connectedHosts: 0, frameTvCount: 0, nonFrameCount: 0 }

/**
 * One search through the home networks. It first sends an SSDP request to all devices at once. Many networks lose such
 * requests, so it then also sends a request to each address in these networks.
 */
export class TvSearch {
  /** The found TVs by address, in the order in which they were found. */
  private readonly foundDevices = new Map<string, DiscoveredTv>()
  private readonly ssdp = { responseCount: 0, samsungResponseCount: 0, addedCount: 0 }

  constructor(private readonly context: TvSearchContext) {}

  async run(): Promise<SearchResult> {
    const candidates = getCandidateSubnets(this.context.lan.interfaces())
    await this.context.log('Resolved candidate subnets for fallback scan', { candidates })
    await this.ssdpDiscovery(candidates)
    const scan = await this.scanLocalNetworks(candidates.length > 0 ? candidates : [FALLBACK_SUBNET])
    return { tvs: [...this.foundDevices.values()], ssdp: this.ssdp, scan }
  }

  // SSDP

  private async ssdpDiscovery(candidates: CandidateSubnet[]): Promise<void> {
    const { lan, log, limits } = this.context
    await log('Starting SSDP discovery')
    const timeIsUp = pause(limits.ssdp)
    const search = new SsdpSearch(lan, SEARCH_TARGET, (response) => void this.handleResponse(response))
    await search.start(candidates.length > 0 ? candidates.map(({ address }) => address) : [undefined])
    await log('Sent SSDP search', { searchTarget: SEARCH_TARGET })
    await timeIsUp
    try {
      search.stop()
    } catch (error) {
      await log('Failed to stop SSDP client cleanly', { error: messageOf(error) }, 'debug')
    }
    await log('Finished SSDP discovery', { ...this.ssdp })
  }

  private async handleResponse({ ip, statusCode, headers }: SsdpResponse): Promise<void> {
    const { st: searchTarget, server: name, usn: id } = headers
    this.ssdp.responseCount += 1
    if (!searchTarget?.includes('samsung')) return
    this.ssdp.samsungResponseCount += 1
    const candidate = { ip, statusCode, searchTarget }
    await this.context.log('Received SSDP response from Samsung device candidate', candidate, 'debug')
    if (this.foundDevices.has(ip)) return
    const answer = await this.askForDeviceInfo(
      ip,
      [8002, 8001],
      'SSDP candidate did not respond on expected port',
    )
    if (!answer) return
    const { info, port } = answer
    if (!mayHaveArtMode(info)) {
      const skipped = { ip, port, type: deviceTypeOf(info) }
      await this.context.log('Skipping SSDP device because it is not a TV with art mode', skipped, 'debug')
    } else if (this.storeFoundDevice('ssdp', toDiscoveredTv(ip, port, info, { name, id }))) {
      this.ssdp.addedCount += 1
    }
  }

  // Scanning all addresses

  private async scanLocalNetworks(subnets: CandidateSubnet[]): Promise<SearchResult['scan']> {
    const { log, progress } = this.context
    const subnetCount = subnets.length
    const total = subnetCount * HOSTS_PER_SUBNET
    const scan = {
      subnetCount,
      totalHosts: total,
      ...noHosts,
      subnets: [] as SearchResult['scan']['subnets'],
    }
    await log('Starting fallback subnet scan', { subnetCount, subnets })
    for (const candidate of subnets) {
      const { interfaceName, address, subnet } = candidate
      const counts = { interfaceName, address, subnet, ...noHosts }
      await log('Scanning subnet for TVs', candidate)
      const probes = Array.from({ length: HOSTS_PER_SUBNET }, async (_, i) => {
        const result = await this.checkTvPort(`${subnet}.${i + 1}`)
        count(counts, result)
        count(scan, result)
        const scanned = scan.scannedHosts
        if (scanned % 10 === 0 || scanned === total) {
          progress({ scanned, total, found: this.foundDevices.size })
        }
      })
      await Promise.all(probes)
      scan.subnets.push(counts)
      await log('Finished scanning subnet', counts)
    }
    await log('Finished fallback subnet scan', scan)
    return scan
  }

  private async checkTvPort(ip: string): Promise<ProbeResult> {
    const answer = await this.askForDeviceInfo(ip, [8001, 8002], 'Port scan probe failed')
    if (!answer) return 'no_response'
    const { info, port } = answer
    if (this.foundDevices.has(ip)) return 'duplicate'
    if (!mayHaveArtMode(info)) {
      const skipped = { ip, port, type: deviceTypeOf(info) }
      await this.context.log(
        'Skipping reachable device because it is not a TV with art mode',
        skipped,
        'debug',
      )
      return 'non_frame'
    }
    return this.storeFoundDevice('port_scan', toDiscoveredTv(ip, port, info)) ? 'found' : 'duplicate'
  }

  // Methods that both the SSDP search and the scan use

  /** Asks one port after another, and returns the first valid answer. Null if there is none. */
  private async askForDeviceInfo(
    ip: string,
    ports: number[],
    failure: string,
  ): Promise<{ info: JsonObject; port: number } | null> {
    const { lan, limits, log } = this.context
    for (const port of ports) {
      try {
        return { info: await fetchDeviceInfoOrThrow(lan, ip, port, limits.deviceInformation), port }
      } catch (error) {
        await log(failure, { ip, port, error: messageOf(error) }, 'debug')
      }
    }
    return null
  }

  /**
   * Reports a TV, unless it was reported before: a TV may answer the SSDP request several times, and also the scan.
   * Returns true if the TV was new.
   */
  private storeFoundDevice(source: 'ssdp' | 'port_scan', tv: DiscoveredTv): boolean {
    const { ip, name, modelName, port } = tv
    if (this.foundDevices.has(ip)) return false
    this.foundDevices.set(ip, tv)
    this.context.found(tv)
    void this.context.log('Discovered Frame TV', { source, ip, name, modelName, port })
    return true
  }
}

function count(counts: ScanCounts, result: ProbeResult): void {
  counts.scannedHosts += 1
  if (result !== 'no_response') counts.connectedHosts += 1
  if (result === 'found') counts.frameTvCount += 1
  if (result === 'non_frame') counts.nonFrameCount += 1
}
