import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Desktop } from '../../../platform/desktop'
import type { Lan } from '../../../platform/lan'
import type { DiscoveredTv, ScanProgress } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { pathExists } from '../../storage/pathExists'
import { toDiscoveredTv, fetchDeviceInfoOrThrow, deviceTypeOf } from './discoveredTv'
import { mayHaveArtMode } from './mayHaveArtMode'
import { DiscoveryLog, type DiscoveryLogOptions } from './discoveryLog'
import { TvSearch, type DiscoveryTimeLimits, type TvSearchContext } from './tvSearch'

export interface TvDiscoveryOptions extends Pick<DiscoveryLogOptions, 'breadcrumbs' | 'now'> {
  desktop: Pick<Desktop, 'platform' | 'buildKind' | 'paths'>
  lan: Lan
  /** Called for each TV that any search finds. `discoverByIP` waits for the returned promise. */
  correctSavedAddress(tv: DiscoveredTv): Promise<void>
  /** Called for each TV as soon as `discoverTVs` finds it. */
  found(tv: DiscoveredTv): void
  progress(progress: ScanProgress): void
  limits?: DiscoveryTimeLimits
}

const defaultLimits: DiscoveryTimeLimits = { ssdp: 5000, deviceInformation: 2000 }

/**
 * Finds the TVs with Art Mode in the home networks, or the TV at one address. If a found TV is saved with another
 * address, `correctSavedAddress` corrects it.
 */
export class TvDiscoveryService {
  private readonly limits: DiscoveryTimeLimits
  private readonly log: DiscoveryLog['logDiscovery']
  private latest: TvSearch | null = null
  private isLookingForMovedTvs = false

  constructor(private readonly options: TvDiscoveryOptions) {
    const { desktop, breadcrumbs, now, limits = defaultLimits } = options
    const log = new DiscoveryLog({ home: desktop.paths.home, breadcrumbs, now })
    this.log = log.logDiscovery.bind(log)
    this.limits = limits
  }

  /**
   * Searches the home networks for saved TVs with a new address, and corrects their records. Does nothing while such a
   * search is running.
   */
  async lookForMovedTvs(): Promise<void> {
    if (this.isLookingForMovedTvs) return
    this.isLookingForMovedTvs = true
    try {
      // The steps of this search aren't logged. An error report contains only the last log entries, and hundreds of new
      // ones would remove those about the missing TV from the report.
      const silent = { found: () => {}, progress: () => {}, log: async () => {} }
      const { tvs } = await this.createSearch(silent).run()
      await this.log('Looked for saved TVs with a new address', { ips: tvs.map(({ ip }) => ip) })
    } finally {
      this.isLookingForMovedTvs = false
    }
  }

  /** Searches the home networks. Reports each TV to the window as soon as it is found, and returns all of them. */
  async discoverTVs(): Promise<DiscoveredTv[]> {
    const { desktop, found, progress } = this.options
    const search: TvSearch = this.createSearch({
      // When a new search has begun, the earlier search no longer reports to the window.
      found: (tv) => search === this.latest && found(tv),
      progress: (scanned) => search === this.latest && progress(scanned),
      log: this.log,
    })
    this.latest = search
    await this.log('Starting TV discovery', {
      platform: desktop.platform,
      arch: process.arch,
      packaged: this.isPackaged,
    })
    if (this.isPackagedForMac) await this.recordMacLocalNetworkAttempt()
    const { tvs, ssdp, scan } = await search.run()
    if (tvs.length > 0) {
      const ips = tvs.map(({ ip }) => ip)
      await this.log('TV discovery completed successfully', { foundCount: tvs.length, ips, ssdp, scan })
      return tvs
    }
    const heardNothing = ssdp.responseCount === 0 && scan.connectedHosts === 0
    const likelyLocalNetworkPrivacyIssue = this.isPackagedForMac && heardNothing
    const guidance = likelyLocalNetworkPrivacyIssue
      ? 'If Orvella does not appear in System Settings > Privacy & Security > Local Network, ' +
        'inspect the signed non-MAS artifact from the final DMG or ZIP.'
      : null
    const outcome = { ssdp, scan, likelyLocalNetworkPrivacyIssue, guidance }
    await this.log('TV discovery completed with no TVs found', outcome, 'warning')
    return []
  }

  /** Looks for a TV at an address that the user has entered. Null if no Samsung TV answers there. */
  async discoverByIP(ip: string): Promise<DiscoveredTv | null> {
    await this.log('Starting manual TV discovery by IP', { ip })
    const attempts: { port: number; stage: string; error: string }[] = []
    for (const port of [8001, 8002]) {
      try {
        const info = await fetchDeviceInfoOrThrow(this.options.lan, ip, port, this.limits.deviceInformation)
        if (mayHaveArtMode(info, { isChosenByUser: true })) {
          const tv = toDiscoveredTv(ip, port, info)
          await this.correctSavedAddress(tv)
          await this.log('Manual TV discovery succeeded', { ip, port, name: tv.name })
          return tv
        }
        const type = deviceTypeOf(info)
        const error = `Device is not a Samsung TV${type ? ` (${type})` : ''}`
        attempts.push({ port, stage: 'frameValidation', error })
      } catch (error) {
        attempts.push({ port, stage: 'fetchDeviceInfo', error: messageOf(error) })
      }
    }
    await this.log('Manual TV discovery failed', { ip, attempts }, 'warning')
    return null
  }

  private createSearch(receiver: Pick<TvSearchContext, 'found' | 'progress' | 'log'>): TvSearch {
    return new TvSearch({
      ...receiver,
      lan: this.options.lan,
      limits: this.limits,
      found: (tv) => {
        void this.correctSavedAddress(tv)
        receiver.found(tv)
      },
    })
  }

  private async correctSavedAddress(tv: DiscoveredTv): Promise<void> {
    await this.options
      .correctSavedAddress(tv)
      .catch((error: unknown) => console.warn(`[Discovery] ${tv.ip}: ${messageOf(error)}`))
  }

  private get isPackaged(): boolean {
    return this.options.desktop.buildKind !== 'source'
  }

  private get isPackagedForMac(): boolean {
    return this.isPackaged && this.options.desktop.platform === 'darwin'
  }

  /**
   * Logs the first access to the local network, at which macOS should ask the user for permission. The entry helps to
   * find out why a Mac didn't ask.
   */
  private async recordMacLocalNetworkAttempt(): Promise<void> {
    const marker = join(this.options.desktop.paths.userData, 'local-network-attempted')
    if (!(await pathExists(marker))) {
      const note =
        'If no Local Network prompt appears and Orvella never shows in System Settings, ' +
        'inspect the shipped non-MAS signature and Info.plist.'
      await this.log('First packaged macOS local network access attempt', { note }, 'warning')
    }
    try {
      await writeFile(marker, new Date(this.options.now?.() ?? Date.now()).toISOString())
    } catch (error) {
      await this.log('Failed to persist local network attempt marker', { error: messageOf(error) }, 'debug')
    }
  }
}
