import type { TvPreferences } from '../../shared/bridge/settings'
import type { PageStorage } from '../window/pageStorage'
import type { HostWindows } from '../window/hostWindows'
import type { AppSettingsService } from '../storage/appSettingsService'
import { safeJsonErrorMessage } from '../storage/loggable'

/**
 * Reads the TV preferences from the settings. Earlier versions stored them only in the page's local storage, so they
 * are copied from there if the settings contain none.
 */
export class StartupTvPreferences {
  constructor(
    private readonly settings: AppSettingsService,
    private readonly windows: HostWindows,
    private readonly pageStorage: PageStorage,
  ) {}

  async getStartupTvPreferences(): Promise<TvPreferences> {
    return this.known() ?? (await this.migrateLegacyRendererTvSettings()) ?? this.settings.current().tv
  }

  async migrateLegacyRendererTvSettings(): Promise<TvPreferences | null> {
    const page = this.windows.mainWindow?.page
    if (!page || page.destroyed) return null
    try {
      const keys = ['autoReconnectEnabled', 'primaryTvIp', 'selectedTVs']
      const entries = await this.pageStorage.read(page, keys)
      const [autoReconnectEnabled = false, primaryTvIp = null, selectedTVs = []] = entries.map((entry) =>
        entry === null ? undefined : (JSON.parse(entry) as unknown),
      )
      const patch = { autoReconnectEnabled, primaryTvIp, selectedTVs } as Partial<TvPreferences>
      // Checks the settings again, because the user may have added a TV while the page's storage was read.
      return this.known() ?? (await this.settings.updateTvPreferences(patch)).tv
    } catch (error) {
      console.warn(`Failed to migrate renderer TV settings: ${safeJsonErrorMessage(error)}`)
      return null
    }
  }

  /** The TV preferences in the settings. Null if the settings contain none. */
  private known(): TvPreferences | null {
    const { tv } = this.settings.current()
    return tv.selectedTVs.length > 0 || tv.primaryTvIp || tv.autoReconnectEnabled ? tv : null
  }
}
