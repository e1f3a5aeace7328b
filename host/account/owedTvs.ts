import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { isSameAccountTv, type RemoteTv } from './remoteTvState'

const KEY = 'accountOwed'

interface Owed {
  /** TVs that were added here and haven't been seen in an answer of the account since. */
  tvs: string[]
  /** Signed in here, but the account's list hasn't been joined with this computer's yet. */
  joining: boolean
}

/** What this computer still owes to each user's account. Outlives the process, so that no TV added offline is lost. */
export class OwedTvs {
  constructor(private readonly storage: AtomicStorageService) {}

  /** A fresh sign-in owes every TV of this computer. */
  begin(userId: string, tvs: readonly SavedTv[]): void {
    this.write(userId, { tvs: tvs.map(({ deviceKey }) => deviceKey), joining: true })
  }

  add(userId: string, tvs: readonly SavedTv[]): void {
    if (tvs.length === 0) return
    const owed = this.read(userId)
    this.write(userId, {
      ...owed,
      tvs: [...new Set([...owed.tvs, ...tvs.map(({ deviceKey }) => deviceKey)])],
    })
  }

  /** Those of this computer's TVs that the account hasn't got; the rest of the record stays as it is. */
  among(userId: string, local: TvPreferences): TvPreferences {
    const { tvs } = this.read(userId)
    // A TV added by its address may have got its own key since.
    const isOwed = (tv: SavedTv) => tvs.some((deviceKey) => isSameAccountTv({ deviceKey }, tv))
    return { ...local, selectedTVs: local.selectedTVs.filter(isOwed) }
  }

  /** An answer of the account settles what it holds. */
  settle(userId: string, answered: readonly RemoteTv[], local: TvPreferences): void {
    const open = this.among(userId, local).selectedTVs.filter(
      (tv) => !answered.some((other) => isSameAccountTv(other, tv)),
    )
    this.write(userId, { ...this.read(userId), tvs: open.map(({ deviceKey }) => deviceKey) })
  }

  isJoining(userId: string): boolean {
    return this.read(userId).joining
  }

  noteJoined(userId: string): void {
    this.write(userId, { ...this.read(userId), joining: false })
  }

  private read(userId: string): Owed {
    const owed = this.all()[userId]
    return { tvs: [...(owed?.tvs ?? [])], joining: owed?.joining ?? false }
  }

  private write(userId: string, { tvs, joining }: Owed): void {
    const { [userId]: _, ...others } = this.all()
    const next = tvs.length > 0 || joining ? { ...others, [userId]: { tvs, joining } } : others
    void this.storage.atomicWrite(KEY, next, 'object')
  }

  private all(): Readonly<Record<string, { readonly tvs: readonly string[]; readonly joining: boolean }>> {
    return this.storage.view<Record<string, Owed>>(KEY, 'object') ?? {}
  }
}
