import { isObject } from '../../../shared/jsonObject'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import { mapKeyOfAccountTv, type AccountTv } from './accountTv'

const REMOVED_KEY = 'tvArtOwedRemovals'

/** The times at which pieces were deleted, by the pieces' content ids. */
type Removals = Readonly<Record<string, string>>

/** The pieces that were deleted from TVs, but that the account may still list. */
export class UnreportedRemovals {
  constructor(private readonly storage: AtomicStorageService) {}

  add(tv: AccountTv, contentIds: readonly string[], removedAt: string): void {
    const added = Object.fromEntries(contentIds.map((id) => [id, removedAt]))
    this.replace(tv, { ...this.of(tv), ...added })
  }

  /** Call this for pieces that the account has deleted too, or that are on the TV again. */
  forget(tv: AccountTv, contentIds: readonly string[]): void {
    const kept = Object.entries(this.of(tv)).filter(([id]) => !contentIds.includes(id))
    this.replace(tv, Object.fromEntries(kept))
  }

  forgetAll(tv: AccountTv): void {
    this.replace(tv, {})
  }

  /** True if the piece was deleted after `sentAt`, or if it was deleted and `sentAt` is null. */
  wasRemovedAfter(tv: AccountTv, contentId: string, sentAt: string | null): boolean {
    const removedAt = this.of(tv)[contentId]
    return removedAt !== undefined && !isKnownToBeLater(sentAt, removedAt)
  }

  private of(tv: AccountTv): Removals {
    return this.all()[mapKeyOfAccountTv(tv)] ?? {}
  }

  private replace(tv: AccountTv, removals: Removals): void {
    const { [mapKeyOfAccountTv(tv)]: before, ...others } = this.all()
    const isEmpty = Object.keys(removals).length === 0
    if (isEmpty && !before) return
    const all = isEmpty ? others : { ...others, [mapKeyOfAccountTv(tv)]: removals }
    void this.storage.atomicWrite(REMOVED_KEY, all, isObject)
  }

  private all(): Readonly<Record<string, Removals>> {
    return this.storage.view<Record<string, Removals>>(REMOVED_KEY, isObject) ?? {}
  }
}

/** True if `time` is later than `other`. False if one of them isn't known. */
export const isKnownToBeLater = (time: string | null, other: string | null): boolean =>
  Date.parse(time ?? '') > Date.parse(other ?? '')
