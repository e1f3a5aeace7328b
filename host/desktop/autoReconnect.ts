import type { StartupTvPreferences } from './startupTvPreferences'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'

const AFTER_LOAD_MS = 1500

/**
 * After the main window's page has loaded, makes the primary TV "the connected TV", which the window shows first. Does
 * nothing if the user has switched this off.
 */
export class AutoReconnect {
  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly pool: Pick<TvConnectionPool, 'connectedTv' | 'setConnectedTv'>,
  ) {}

  afterPageLoad(): void {
    setTimeout(() => void this.restoreAutoReconnectFromSettings(), AFTER_LOAD_MS)
  }

  /** Errors are only logged. If the user has opened another TV meanwhile, that TV stays the connected one. */
  async restoreAutoReconnectFromSettings(): Promise<void> {
    try {
      const { primaryTvKey, autoReconnectEnabled } = await this.startupTvs.getStartupTvPreferences()
      if (autoReconnectEnabled && primaryTvKey && !this.pool.connectedTv)
        this.pool.setConnectedTv(primaryTvKey)
    } catch (error) {
      console.warn('[AutoReconnect] Could not choose the primary TV:', error)
    }
  }
}
