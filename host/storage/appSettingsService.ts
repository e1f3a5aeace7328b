import type { Orientation } from '../../shared/bridge/pictures'
import type {
  AppSettings,
  LibraryPreferencesPatch,
  MatPreferences,
  PicturePreferences,
  SavedTv,
  SessionUser,
  StartupPreferences,
  TvPreferencesPatch,
  Wall,
} from '../../shared/bridge/settings'
import { isSameTv, tvKeyOf } from '../../shared/tvKeys'
import type { AtomicStorageService } from './atomicStorageService'
import { normalizeLibraryPreferences, normalizeSettings } from './settingsRecord'

const KEY = 'appSettings'

type TvWatcher = (savedTvs: readonly SavedTv[]) => void

/**
 * The settings. Each read and write goes through `normalizeSettings`, so callers always get a complete record. An
 * update reads and writes without awaiting anything in between, so simultaneous updates don't overwrite each other. It
 * returns the new record even if this couldn't be saved, unless the service comes from `throwingIfNotSaved`.
 */
export class AppSettingsService {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly whenNotSaved: 'answer' | 'reject' = 'answer',
    private readonly tvWatchers = new Set<TvWatcher>(),
  ) {}

  /** Calls `watcher` with the saved TVs, now and after each change of the settings. */
  callWithTvsNowAndAfterEachSave(watcher: TvWatcher): void {
    this.tvWatchers.add(watcher)
    watcher(this.current().tv.selectedTVs)
  }

  /**
   * Returns a service for the same settings that throws if a write fails. It is for requests of the user, who must
   * learn that nothing was saved.
   */
  throwingIfNotSaved(): AppSettingsService {
    return new AppSettingsService(this.storage, 'reject', this.tvWatchers)
  }

  /** The same as `current`, as a promise. */
  async getSettings(): Promise<AppSettings> {
    return this.current()
  }

  private async writeSettings(record: unknown): Promise<AppSettings> {
    const settings = normalizeSettings(record)
    const saved = await this.storage.atomicWrite(KEY, settings)
    if (!saved && this.whenNotSaved === 'reject') {
      throw new Error("Orvella couldn't save your settings. Try again.")
    }
    if (saved) for (const watcher of this.tvWatchers) watcher(settings.tv.selectedTVs)
    return settings
  }

  /** Changes the given preferences of TVs. `patch` can name the primary TV by its address instead of its key. */
  updateTvPreferences(patch: TvPreferencesPatch): Promise<AppSettings> {
    const settings = this.current()
    const { primaryTvKey, ...tv } = settings.tv
    const primary = tv.selectedTVs.find(({ deviceKey }) => deviceKey === primaryTvKey)
    // If `patch` lists the primary TV with another key, this TV stays the primary one.
    const now = patch.selectedTVs?.find((other) => isSameTv(other, primary)) ?? primary
    const kept = patch.primaryTvIp === undefined ? { primaryTvKey: tvKeyOf(now) } : {}
    return this.writeSettings({ ...settings, tv: { ...tv, ...kept, ...givenMembers(patch) } })
  }

  /** Replaces all preferences of TVs. Those that `tv` leaves out are reset. */
  replaceTvPreferences(tv: TvPreferencesPatch): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), tv })
  }

  updateStartupPreferences(patch: Partial<StartupPreferences>): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, startup: { ...settings.startup, ...givenMembers(patch) } })
  }

  updateLibraryPreferences(patch: LibraryPreferencesPatch): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, library: normalizeLibraryPreferences(patch, settings.library) })
  }

  /**
   * Changes the given preferences for mats. If `patch` has a list of presets, this list replaces all stored presets.
   */
  updateMatPreferences(patch: Partial<MatPreferences>): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, mat: { ...settings.mat, ...givenMembers(patch) } })
  }

  updatePicturePreferences(patch: Partial<PicturePreferences>): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, pictures: { ...settings.pictures, ...givenMembers(patch) } })
  }

  replaceWalls(walls: Wall[]): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), walls })
  }

  /** The orientation of pictures for a TV whose own orientation isn't known. */
  usualOrientation(): Orientation {
    return this.current().pictures?.orientationMode ?? 'landscape'
  }

  async getPrimaryTv(): Promise<SavedTv | null> {
    const { selectedTVs, primaryTvKey } = this.current().tv
    return selectedTVs.find(({ deviceKey }) => deviceKey === primaryTvKey) ?? null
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
