import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { RemoteTv } from './remoteTvState'
import { isSameTv } from '../../shared/tvKeys'

const KEY = 'accountOwed'

interface Owed {
  /** Keys of this computer's TVs that may still be missing on the account. */
  tvs: string[]
  /**
   * The user's list before and after the changes that the account doesn't have yet. `before` is null if there are no
   * such changes. Earlier versions of Orvella didn't store `after`.
   */
  before: TvPreferences | null
  after?: TvPreferences
}

interface TvChanges {
  before: TvPreferences
  after: TvPreferences
}

/**
 * For each user, the changes to TVs that the account may not have yet. They are stored on disk, to survive a restart.
 */
export class OwedTvs {
  constructor(private readonly storage: AtomicStorageService) {}

  /** Records that all TVs of this computer must be sent to the account. */
  oweAllTvs(userId: string, tvs: readonly SavedTv[]): void {
    this.write(userId, { ...this.read(userId), tvs: keysOf(tvs) })
  }

  /** Call after the user has changed their TVs. `added` are the TVs that weren't in the list before. */
  noteChangedTvs(userId: string, { before, after }: TvChanges, added: readonly SavedTv[]): void {
    const owed = this.read(userId)
    const isIn = ({ selectedTVs }: TvPreferences, tv: SavedTv) =>
      selectedTVs.some((other) => isSameTv(other, tv))
    const base = this.changesToSend(userId, after)?.before ?? before
    // TVs that the user has added since the last sync, and has now removed. The account may have them already. So they
    // are added to `before`: the difference to `after` then tells the account to remove them.
    const removed = before.selectedTVs.filter((tv) => !isIn(after, tv) && !isIn(base, tv))
    this.write(userId, {
      tvs: [...new Set([...owed.tvs, ...keysOf(added)])],
      before: { ...base, selectedTVs: [...base.selectedTVs, ...removed] },
      after,
    })
  }

  /** Returns the user's TVs before and after the changes that must be sent. Null if the account has all changes. */
  changesToSend(userId: string, localTvs: TvPreferences): TvChanges | null {
    const { before, after = localTvs } = this.read(userId)
    const whole = (tv: DeepReadonly<TvPreferences>) => normalizeSettings({ tv: structuredClone(tv) }).tv
    return before && { before: whole(before), after: whole(after) }
  }

  /** Returns the preferences with only those TVs that may still be missing on the account. */
  unsentTvsAmong(userId: string, localTvs: TvPreferences): TvPreferences {
    const { tvs } = this.read(userId)
    // Doesn't compare the keys themselves, because a TV that was added by its IP address may have got a new key since.
    const isOwed = (tv: SavedTv) => tvs.some((deviceKey) => isSameTv({ deviceKey }, tv))
    return { ...localTvs, selectedTVs: localTvs.selectedTVs.filter(isOwed) }
  }

  /** Records that the TVs in the account's list needn't be sent any more. */
  dropSentTvs(userId: string, accountTvs: readonly RemoteTv[], localTvs: TvPreferences): void {
    const open = this.unsentTvsAmong(userId, localTvs).selectedTVs.filter(
      (tv) => !accountTvs.some((other) => isSameTv(other, tv)),
    )
    this.write(userId, { ...this.read(userId), tvs: keysOf(open) })
  }

  /**
   * Replaces the record of the user's changes that the account doesn't have yet. Pass null if the account has all of
   * them.
   */
  replaceChanges(userId: string, changes: TvChanges | null): void {
    this.write(userId, { tvs: this.read(userId).tvs, before: null, ...changes })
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
