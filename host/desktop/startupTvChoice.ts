import type { StartupTvPreferences } from './startupTvPreferences'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'

const AFTER_LOAD_MS = 1500

/**
 * After the main window's page has loaded, makes the primary TV "the connected TV" if auto-reconnect is switched on in
 * the settings.
 */
export class StartupTvChoice {
  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly pool: Pick<TvConnectionPool, 'connectedTv' | 'setConnectedTv'>,
  ) {}

  chooseSoonAfterPageLoad(): void {
    setTimeout(() => void this.setPrimaryTvAsConnectedTv(), AFTER_LOAD_MS)
  }

  /** Does nothing if the user has opened a TV meanwhile. Errors are only logged. */
  async setPrimaryTvAsConnectedTv(): Promise<void> {
    try {
      const { primaryTvKey, autoReconnectEnabled } = await this.startupTvs.getStartupTvPreferences()
      if (autoReconnectEnabled && primaryTvKey && !this.pool.connectedTv)
        this.pool.setConnectedTv(primaryTvKey)
    } catch (error) {
      console.warn('[AutoReconnect] Could not choose the primary TV:', error)
    }
  }
}
