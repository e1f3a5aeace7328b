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
import type { AtomicStorageService } from './atomicStorageService'
import { normalizeLibrary, normalizeSettings } from './settingsRecord'

const KEY = 'appSettings'

/**
 * The settings record. Every read and write passes one normalisation, so everybody sees a complete record.
 * Nothing is awaited between reading, changing and writing: two updates of one turn both count.
 */
export class AppSettingsService {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly whenNotSaved: 'answer' | 'reject' = 'answer',
  ) {}

  /** The same settings for requests of a person, who must hear when nothing was saved. */
  rejecting(): AppSettingsService {
    return new AppSettingsService(this.storage, 'reject')
  }

  async getSettings(): Promise<AppSettings> {
    return this.current()
  }

  /** Answers the normalised record. */
  async writeSettings(record: unknown): Promise<AppSettings> {
    const settings = normalizeSettings(record)
    const saved = await this.storage.atomicWrite(KEY, settings)
    if (!saved && this.whenNotSaved === 'reject') {
      throw new Error("Orvella couldn't save your settings. Try again.")
    }
    return settings
  }

  updateTvPreferences(patch: TvPreferencesPatch): Promise<AppSettings> {
    const settings = this.current()
    return this.writeSettings({ ...settings, tv: { ...settings.tv, ...givenMembers(patch) } })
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

  /** A given list of presets is the whole next list. */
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

  async getSessionUser(): Promise<SessionUser | null> {
    return this.current().auth.sessionUser
  }

  updateSessionUser(sessionUser: SessionUser | null): Promise<AppSettings> {
    return this.writeSettings({ ...this.current(), auth: { sessionUser } })
  }

  clearSessionUser(): Promise<AppSettings> {
    return this.updateSessionUser(null)
  }

  /** The record as it is in this very turn, for those who must not wait between reading and writing. */
  current(): AppSettings {
    return normalizeSettings(structuredClone(this.storage.view(KEY)))
  }
}

/** A member that is present but undefined counts as missing. */
function givenMembers(patch: object): object {
  return Object.fromEntries(Object.entries({ ...patch }).filter(([, value]) => value !== undefined))
}
