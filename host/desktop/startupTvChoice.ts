import type { StartupTvPreferences } from './startupTvPreferences'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'

const AFTER_LOAD_MS = 1500

/**
 * Decides which TV the window shows first. After the page of the main window has loaded, the primary TV becomes "the
 * connected TV", unless the user has switched this off.
 */
export class StartupTvChoice {
  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly pool: Pick<TvConnectionPool, 'connectedTv' | 'setConnectedTv'>,
  ) {}

  chooseSoonAfterPageLoad(): void {
    setTimeout(() => void this.setPrimaryTvAsConnectedTv(), AFTER_LOAD_MS)
  }

  /** Makes the primary TV the connected TV, unless the user has opened another TV meanwhile. Errors are only logged. */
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
