import type {
  AppSettings,
  LibraryPreferencesPatch,
  MatPreferences,
  SavedTv,
  SessionUser,
  StartupPreferences,
  TvPreferencesPatch,
  Wall,
} from '../../shared/bridge/settings'
import { isSameTv } from '../../shared/tvKeys'
import type { AtomicStorageService } from './atomicStorageService'
import { normalizeLibrary, normalizeSettings } from './settingsRecord'

const KEY = 'appSettings'

/**
 * The settings. Each read and write goes through `normalizeSettings`, so callers always get a complete record. An update
 * reads and writes without awaiting anything in between, so simultaneous updates don't overwrite each other.
 */
export class AppSettingsService {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly whenNotSaved: 'answer' | 'reject' = 'answer',
    private readonly listeners = new Set<(settings: AppSettings) => void>(),
  ) {}

  /** Calls `listener` after each change, whoever has made it. */
  whenChanged(listener: (settings: AppSettings) => void): void {
    this.listeners.add(listener)
  }

  /**
   * Returns a service for the same settings that throws if a write fails. It is for requests of the user, who must
   * learn that nothing was saved.
   */
  rejecting(): AppSettingsService {
    return new AppSettingsService(this.storage, 'reject', this.listeners)
  }

  async getSettings(): Promise<AppSettings> {
    return this.current()
  }

  /** Replaces all settings. Returns the normalised record. */
  async writeSettings(record: unknown): Promise<AppSettings> {
    const settings = normalizeSettings(record)
    const saved = await this.storage.atomicWrite(KEY, settings)
    if (!saved && this.whenNotSaved === 'reject') {
      throw new Error("Orvella couldn't save your settings. Try again.")
    }
    if (saved) for (const listener of this.listeners) listener(settings)
    return settings
  }

  /** The primary TV is stored by its address. If only that has changed, it stays the primary TV. */
  updateTvPreferences(patch: TvPreferencesPatch): Promise<AppSettings> {
    const settings = this.current()
    const { selectedTVs, primaryTvIp } = settings.tv
    const tv: TvPreferencesPatch = { ...settings.tv, ...givenMembers(patch) }
    const primary = selectedTVs.find(({ ip }) => ip === primaryTvIp)
    if (primary && tv.primaryTvIp === primaryTvIp) {
      tv.primaryTvIp = tv.selectedTVs?.find((other) => isSameTv(other, primary))?.ip ?? primaryTvIp
    }
    return this.writeSettings({ ...settings, tv })
  }

  replaceTvPreferences(tv: TvPreferencesPatch): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), tv })
  }

  updateStartupPreferences(patch: Partial<StartupPreferences>): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, startup: { ...settings.startup, ...givenMembers(patch) } })
  }

  updateLibraryPreferences(patch: LibraryPreferencesPatch): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, library: normalizeLibrary(patch, settings.library) })
  }

  /** A list of presets in the patch replaces the whole stored list. */
  updateMatPreferences(patch: Partial<MatPreferences>): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, mat: { ...settings.mat, ...givenMembers(patch) } })
  }

  replaceWalls(walls: Wall[]): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), walls })
  }

  async getPrimaryTv(): Promise<SavedTv | null> {
    const { selectedTVs, primaryTvIp } = this.current().tv
    return selectedTVs.find((tv) => tv.ip === primaryTvIp) ?? null
  }

  updateSessionUser(sessionUser: SessionUser | null): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), auth: { sessionUser } })
  }

  clearSessionUser(): Promise<AppSettings> {
    return this.updateSessionUser(null)
  }

  /**
   * Returns the current settings synchronously, for callers that must not await anything between reading and writing.
   */
  current(): AppSettings {
    return normalizeSettings(structuredClone(this.storage.view(KEY)))
  }
}

/** Removes undefined members, so that they don't overwrite stored values. */
function givenMembers(patch: object): object {
  return Object.fromEntries(Object.entries({ ...patch }).filter(([, value]) => value !== undefined))
}
