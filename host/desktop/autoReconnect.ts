import type { StartupTvPreferences } from '../account/startupTvPreferences'
import type { WindowServices } from './windowServices'

const AFTER_LOAD_MS = 1500

/**
 * After the main window's page has loaded, connects the primary TV and makes it "the connected TV", which the window
 * shows first. Does nothing if the user has switched this off.
 */
export class AutoReconnect {
  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly windowServices: Pick<WindowServices, 'pool'>,
  ) {}

  afterPageLoad(): void {
    setTimeout(() => void this.restoreAutoReconnectFromSettings(), AFTER_LOAD_MS)
  }

  /** Errors are only logged. If the user has opened another TV meanwhile, that TV stays the connected one. */
  async restoreAutoReconnectFromSettings(): Promise<void> {
    try {
      const { selectedTVs, primaryTvIp, autoReconnectEnabled } =
        await this.startupTvs.getStartupTvPreferences()
      const primary = selectedTVs.find(({ ip }) => ip === primaryTvIp)
      const { pool } = this.windowServices
      if (autoReconnectEnabled && primary && pool && !pool.connectedTv) pool.choose(primary.deviceKey)
    } catch (error) {
      console.warn('[AutoReconnect] Could not choose the primary TV:', error)
    }
  }
}
