import type { AppSettingsService } from '../storage/appSettingsService'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'
import { newWakeReason } from '../tv/wakeReason'

const AFTER_LOAD_MS = 1500

/**
 * Selects the primary TV as the connected TV (the one whose screen was last open) after the main window's page has
 * loaded, if auto-reconnect is switched on in the settings. If a person has started Orvella, also wakes this TV once.
 */
export class StartupTvChoice {
  constructor(
    private readonly settings: AppSettingsService,
    private readonly pool: Pick<TvConnectionPool, 'connectedTv' | 'setLastOpenedTv' | 'reach'>,
    /**
     * Whether the primary TV may still be woken. False if the system has started Orvella, because computers often
     * restart at night, for example after an update.
     */
    private mayWake: boolean,
  ) {}

  chooseSoonAfterPageLoad(): void {
    setTimeout(() => void this.selectPrimaryTvAndWakeItOnce(), AFTER_LOAD_MS)
  }

  /** Does nothing if auto-reconnect is off, or if the user has opened another TV meanwhile. Errors are only logged. */
  async selectPrimaryTvAndWakeItOnce(): Promise<void> {
    try {
      const { primaryTvKey, autoReconnectEnabled } = this.settings.current().tv
      const { mayWake, pool } = this
      this.mayWake = false
      if (!autoReconnectEnabled || !primaryTvKey) return
      if (!pool.connectedTv) pool.setLastOpenedTv(primaryTvKey)
      if (!mayWake || pool.connectedTv?.getLastTvKey() !== primaryTvKey) return
      await pool
        .reach(primaryTvKey, newWakeReason('Orvella was started, and "Auto-Reconnect" is on'))
        .catch(() => {})
    } catch (error) {
      console.warn('[AutoReconnect] Could not choose the primary TV:', error)
    }
  }
}
