import { createHash, randomUUID } from 'node:crypto'
import { hostname } from 'node:os'
import type { Desktop, PlatformName } from '../../platform/desktop'
import type { IdentifyRequest } from '../../shared/bridge/application'
import type { InstallationInfo } from '../../shared/bridge/application'
import type { Configuration } from '../configuration'
import { isMacAppStore, isStoreBuild, isWindowsStore } from '../desktop/storeBuild'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { fetchFromAccountServer, bearerHeaderValue } from '../account/fetchFromAccountServer'
import { trimmedOrNull } from '../../shared/trimmedOrNull'
import { loggableMessageOf } from '../storage/toLoggable'

const ID_KEY = 'app.installation.id'
const VERSION_KEY = 'app.installation.lastReportedVersion'
const DAY_MS = 86_400_000
const TIMEOUT_MS = 30_000

const systems: Record<PlatformName, { platform: string; osName: string }> = {
  darwin: { platform: 'macos', osName: 'macOS' },
  win32: { platform: 'windows', osName: 'Windows' },
  linux: { platform: 'linux', osName: 'Linux' },
}

export interface Heartbeat {
  eventType?: string
  authToken?: string | null
  lastUpdateFromVersion?: string
}

type Settings = Pick<
  Configuration,
  'accountServer' | 'applicationIdentity' | 'developmentMode' | 'releaseChannel'
>

/** Gives this installation an id, and reports to the developers that it is in use. */
export class InstallationReports {
  private timer: NodeJS.Timeout | null = null

  constructor(
    private readonly desktop: Desktop,
    private readonly storage: AtomicStorageService,
    private readonly configuration: Settings,
  ) {}

  /**
   * Returns the installation's id, and creates it at the first call. Synchronous, so that several callers during
   * start-up can't create different ids.
   */
  getInstallationId(): string {
    const known = this.storage.view<string>(ID_KEY, 'string')
    if (known) return known
    const id = randomUUID()
    void this.storage.atomicWrite(ID_KEY, id, 'string')
    return id
  }

  getInfo(): InstallationInfo {
    return {
      installationId: this.getInstallationId(),
      appVersion: this.desktop.version,
      platform: systems[this.desktop.platform].platform,
      distributionChannel: this.distributionChannel(),
      releaseChannel: this.configuration.releaseChannel,
    }
  }

  /** Sends one report, and then stores that this version was reported. Throws if the report doesn't arrive. */
  async sendHeartbeat({
    eventType = 'heartbeat',
    authToken,
    lastUpdateFromVersion,
  }: Heartbeat = {}): Promise<unknown> {
    const { accountServer, applicationIdentity } = this.configuration
    const token = trimmedOrNull(authToken)
    const version = this.desktop.version
    const { ok, status, statusText, text, json } = await fetchFromAccountServer(
      `${accountServer}/api/app-installations/heartbeat`,
      {
        method: 'POST',
        authorization: token ? `${applicationIdentity}, ${bearerHeaderValue(token)}` : applicationIdentity,
        body: this.createReport(eventType, lastUpdateFromVersion),
      },
      TIMEOUT_MS,
    )
    if (!ok) throw new Error(`Install heartbeat failed (${status}): ${text || statusText}`)
    // The version is stored only after a report has arrived. If no report of this version has arrived yet, the next
    // launch reports an "install" or "update" again.
    await this.storage.atomicWrite(VERSION_KEY, version, 'string')
    return json
  }

  /** Reports that this version was installed, updated or started. Never throws. */
  trackLaunch(): Promise<unknown> {
    const before = this.storage.view<string>(VERSION_KEY, 'string')
    const launch: Heartbeat = !before
      ? { eventType: 'install' }
      : before === this.desktop.version
        ? { eventType: 'launch' }
        : { eventType: 'update', lastUpdateFromVersion: before }
    return this.sendOrLogError(launch, 'Installation launch tracking failed:')
  }

  /** Reports that a user has signed in, so that the installation is connected with their account. Never throws. */
  identify({ authToken, eventType }: IdentifyRequest = {}): Promise<unknown> {
    return this.sendOrLogError(
      { eventType: eventType || 'login', authToken },
      'Installation identify tracking failed:',
    )
  }

  startHeartbeatTimer(): void {
    this.timer ??= setInterval(
      () => void this.sendOrLogError({}, 'Installation heartbeat failed:'),
      DAY_MS,
    ).unref()
  }

  stopHeartbeatTimer(): void {
    if (this.timer) clearInterval(this.timer)
    this.timer = null
  }

  private async sendOrLogError(heartbeat: Heartbeat, label: string): Promise<unknown> {
    try {
      return await this.sendHeartbeat(heartbeat)
    } catch (error) {
      console.warn(label, loggableMessageOf(error))
      return null
    }
  }

  private createReport(eventType: string, lastUpdateFromVersion?: string) {
    const { desktop, configuration } = this
    const { platform, osName } = systems[desktop.platform]
    const packaged = desktop.buildKind !== 'source'
    return {
      installation_id: this.getInstallationId(),
      app_version: desktop.version,
      platform,
      os_name: osName,
      os_version: desktop.osRelease,
      arch: process.arch,
      release_channel: configuration.releaseChannel,
      distribution_channel: this.distributionChannel(),
      auto_update_supported: packaged && !isStoreBuild(desktop),
      is_store_build: isStoreBuild(desktop),
      device_name_hash: createHash('sha256').update(hostname()).digest('hex'),
      event_type: eventType,
      ...(lastUpdateFromVersion && { last_update_from_version: lastUpdateFromVersion }),
      metadata: { packaged },
    }
  }

  private distributionChannel(): InstallationInfo['distributionChannel'] {
    if (isMacAppStore(this.desktop)) return 'mas'
    if (isWindowsStore(this.desktop)) return 'windows-store'
    return this.configuration.developmentMode ? 'development' : 'direct'
  }
}
