import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { isSameAccountTv, type RemoteTv } from './remoteTvState'

const KEY = 'accountOwed'

interface Owed {
  /** TVs that were added here and haven't been seen in an answer of the account since. */
  tvs: string[]
  /** The user's list as it was before changes that the account doesn't have yet. */
  before: TvPreferences | null
}

/** What this computer still owes to each user's account. Outlives the process, so that nothing done offline is lost. */
export class OwedTvs {
  constructor(private readonly storage: AtomicStorageService) {}

  /** A fresh sign-in owes every TV of this computer. */
  begin(userId: string, tvs: readonly SavedTv[]): void {
    this.write(userId, { tvs: keysOf(tvs), before: null })
  }

  /** After a change of the user's: `before` is the list as it was, `added` are the TVs that are new in it. */
  noteChange(userId: string, before: TvPreferences, added: readonly SavedTv[]): void {
    const owed = this.read(userId)
    this.write(userId, {
      tvs: [...new Set([...owed.tvs, ...keysOf(added)])],
      before: owed.before ?? before,
    })
  }

  before(userId: string): TvPreferences | null {
    return structuredClone(this.read(userId).before) as TvPreferences | null
  }

  /** Those of this computer's TVs that the account hasn't got; the rest of the record stays as it is. */
  among(userId: string, local: TvPreferences): TvPreferences {
    const { tvs } = this.read(userId)
    // A TV added by its address may have got its own key since.
    const isOwed = (tv: SavedTv) => tvs.some((deviceKey) => isSameAccountTv({ deviceKey }, tv))
    return { ...local, selectedTVs: local.selectedTVs.filter(isOwed) }
  }

  /** An answer of the account settles the TVs that it holds. */
  settle(userId: string, answered: readonly RemoteTv[], local: TvPreferences): void {
    const open = this.among(userId, local).selectedTVs.filter(
      (tv) => !answered.some((other) => isSameAccountTv(other, tv)),
    )
    this.write(userId, { ...this.read(userId), tvs: keysOf(open) })
  }

  /** The account has the user's list as it was then; null when it has all of it. */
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
