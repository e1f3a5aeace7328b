import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { RemoteTv } from './remoteTvState'
import { isSameTv } from '../../shared/tvKeys'

const KEY = 'accountOwed'

interface Owed {
  /** Keys of TVs that were added here and that no answer of the account has contained yet. */
  tvs: string[]
  /**
   * The user's list as it was before the changes that the account doesn't have yet. Null if the account has all
   * changes.
   */
  before: TvPreferences | null
}

/** The changes to TVs that each user's account doesn't have yet. They are stored on disk until they are sent. */
export class OwedTvs {
  constructor(private readonly storage: AtomicStorageService) {}

  /** Notes that all TVs of this computer must be sent to the account. Call after a fresh sign-in. */
  oweAllTvs(userId: string, tvs: readonly SavedTv[]): void {
    this.write(userId, { tvs: keysOf(tvs), before: null })
  }

  /** Call after the user has changed their TVs: `before` is the old list, `added` are the new TVs. */
  noteChange(userId: string, before: TvPreferences, added: readonly SavedTv[]): void {
    const owed = this.read(userId)
    this.write(userId, {
      tvs: [...new Set([...owed.tvs, ...keysOf(added)])],
      before: owed.before ?? before,
    })
  }

  before(userId: string): TvPreferences | null {
    const { before } = this.read(userId)
    return before && normalizeSettings({ tv: structuredClone(before) }).tv
  }

  /** Returns the preferences `local` with only those TVs that the account doesn't have yet. */
  among(userId: string, local: TvPreferences): TvPreferences {
    const { tvs } = this.read(userId)
    // Comparing only the keys isn't enough: a TV that was added by its IP address may have got its device's key since.
    const isOwed = (tv: SavedTv) => tvs.some((deviceKey) => isSameTv({ deviceKey }, tv))
    return { ...local, selectedTVs: local.selectedTVs.filter(isOwed) }
  }

  /** Call with the account's answer. The TVs that it contains needn't be sent any more. */
  settle(userId: string, answered: readonly RemoteTv[], local: TvPreferences): void {
    const open = this.among(userId, local).selectedTVs.filter(
      (tv) => !answered.some((other) => isSameTv(other, tv)),
    )
    this.write(userId, { ...this.read(userId), tvs: keysOf(open) })
  }

  /** `before` is the list that the account has, or null if the account has all of the user's changes. */
  setBefore(userId: string, before: TvPreferences | null): void {
    this.write(userId, { ...this.read(userId), before })
  }

  private read(userId: string): DeepReadonly<Owed> {
    return this.all()[userId] ?? { tvs: [], before: null }
  }

  private write(userId: string, owed: DeepReadonly<Owed>): void {
    const { [userId]: _, ...others } = this.all()
    const next = owed.tvs.length > 0 || owed.before ? { ...others, [userId]: owed } : others
    void this.storage.atomicWrite(KEY, next, 'object')
  }

  private all(): DeepReadonly<Record<string, Owed>> {
    return this.storage.view<Record<string, Owed>>(KEY, 'object') ?? {}
  }
}

const keysOf = (tvs: readonly SavedTv[]): string[] => tvs.map(({ deviceKey }) => deviceKey)
