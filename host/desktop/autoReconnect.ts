import type { StartupTvPreferences } from '../account/startupTvPreferences'
import { poolKeyOf } from '../tv/identity'
import type { WindowServices } from './windowServices'

const AFTER_LOAD_MS = 1500

/** Makes the primary TV the connected one after a start, if the user's settings say so. */
export class AutoReconnect {
  constructor(
    private readonly startupTvs: StartupTvPreferences,
    private readonly windowServices: Pick<WindowServices, 'pool'>,
  ) {}

  afterPageLoad(): void {
    setTimeout(() => void this.restoreAutoReconnectFromSettings(), AFTER_LOAD_MS)
  }

  /** Never throws. A TV that the user has opened meanwhile stays the connected one. */
  async restoreAutoReconnectFromSettings(): Promise<void> {
    try {
      const { selectedTVs, primaryTvIp, autoReconnectEnabled } =
        await this.startupTvs.getStartupTvPreferences()
      const primary = selectedTVs.find(({ ip }) => ip === primaryTvIp)
      const { pool } = this.windowServices
      if (autoReconnectEnabled && primary && pool && !pool.connectedTv) pool.choose(poolKeyOf(primary))
    } catch (error) {
      console.warn('[AutoReconnect] Could not choose the primary TV:', error)
    }
  }
}
