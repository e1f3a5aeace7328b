import type { SavedTv } from '../../shared/bridge/settings'
import type { StartupTvPreferences } from '../account/startupTvPreferences'
import type { WindowServices } from './windowServices'

const AFTER_LOAD_MS = 1500
/** The network needs a moment to come back. */
const AFTER_WAKE_MS = 2500

/** Brings the main connection back to the primary TV when the user wants that. */
export class AutoReconnect {
  private waiting: { forced: boolean } | null = null
  private wakeTimer: NodeJS.Timeout | undefined

  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly ofWindow: WindowServices,
  ) {}

  afterPageLoad(): void {
    setTimeout(() => void this.restoreAutoReconnectFromSettings(), AFTER_LOAD_MS)
  }

  /** Waking fires several events; the last one counts. */
  afterWake(): void {
    clearTimeout(this.wakeTimer)
    this.wakeTimer = setTimeout(
      () => void this.restoreAutoReconnectFromSettings({ forceReconnect: true }),
      AFTER_WAKE_MS,
    )
  }

  /**
   * Never fails. Waits while somebody works with the connection; calls that come meanwhile are one, and forced
   * when any of them is.
   */
  async restoreAutoReconnectFromSettings({ forceReconnect = false } = {}): Promise<void> {
    if (this.waiting) {
      this.waiting.forced ||= forceReconnect
      return
    }
    const request = (this.waiting = { forced: forceReconnect })
    try {
      let tv: SavedTv | null
      do {
        await this.ofWindow.mainConnection?.whenFree()
        tv = await this.wantedTv()
      } while (this.ofWindow.mainConnection?.inUse)
      this.waiting = null

      const connection = this.ofWindow.mainConnection
      if (!tv || !connection || connection.hasRefused(tv)) return
      if (request.forced) connection.resetForWake()
      connection.setAutoReconnectEnabled(true)
      await connection.connect(tv)
    } catch (error) {
      if (this.waiting === request) this.waiting = null
      console.warn('[AutoReconnect] Could not reconnect to the primary TV:', error)
    }
  }

  private async wantedTv(): Promise<SavedTv | null> {
    const { selectedTVs, primaryTvIp, autoReconnectEnabled } = await this.startupTvs.getStartupTvPreferences()
    return (autoReconnectEnabled && selectedTVs.find(({ ip }) => ip === primaryTvIp)) || null
  }
}
