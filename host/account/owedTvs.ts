import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { normalizeSettings } from '../storage/settingsRecord'
import { OwedRecords } from './owedRecords'
import {
  applyTvPreferenceChanges,
  type RemoteTv,
  type TvChanges,
  type TvPreferencesDraft,
} from './remoteTvState'
import { isSameTv } from '../../shared/tvKeys'

interface Owed {
  /** Keys of this computer's TVs that may still be missing on the account. */
  tvs: string[]
  /**
   * The user's list before and after the changes that the account doesn't have yet. `before` is null if there are no
   * such changes. Earlier versions of Orvella didn't store `after`.
   */
  before: TvPreferencesDraft | null
  after?: TvPreferences
}

/** For each user, the changes to TVs that the account may not have yet. */
export class OwedTvs {
  private readonly records: OwedRecords<Owed>

  constructor(storage: AtomicStorageService) {
    this.records = new OwedRecords<Owed>(storage, 'accountOwed', { tvs: [], before: null })
  }

  /** Records that all TVs of this computer must be sent to the account. */
  oweAllTvs(userId: string, tvs: readonly SavedTv[]): void {
    this.records.change(userId, (owed) => ({ ...owed, tvs: keysOf(tvs) }))
  }

  /** Call after the user has changed their TVs. `added` are the TVs that weren't in the list before. */
  noteChangedTvs(userId: string, { before, after }: TvChanges, added: readonly SavedTv[]): void {
    this.records.change(userId, (owed) => ({
      tvs: [...new Set([...owed.tvs, ...keysOf(added)])],
      // `before` must differ from `after` in everything that the account may have wrong. If the user changes a name
      // from A to B and back to A, the account may already have B, so `before` gets B. Values that the latest change
      // didn't touch stay as they were in `before`.
      before: applyTvPreferenceChanges(after, before, changesIn(owed, after)?.before ?? before),
      after,
    }))
  }

  /**
   * Returns the user's TVs before and after the changes that must be sent. Null if the account has all changes. Pass
   * the current TVs as `afterIfNotStored`, because earlier versions of Orvella stored only the TVs before the changes.
   */
  changesToSend(userId: string, afterIfNotStored: TvPreferences): TvChanges | null {
    return changesIn(this.records.read(userId), afterIfNotStored)
  }

  /** Returns the preferences with only those TVs that may still be missing on the account. */
  unsentTvsAmong(userId: string, localTvs: TvPreferences): TvPreferences {
    const { tvs } = this.records.read(userId)
    return { ...localTvs, selectedTVs: localTvs.selectedTVs.filter(isOneOf(tvs)) }
  }

  /**
   * Records that the TVs in the account's list needn't be sent any more. Those for which `isSafeFromAccidentalUndo`
   * returns false are sent again if another device removes them by accident.
   */
  dropSentTvs(
    userId: string,
    accountTvs: readonly RemoteTv[],
    isSafeFromAccidentalUndo: (tv: RemoteTv) => boolean,
    { selectedTVs: localTvs }: TvPreferences,
  ): void {
    const { tvs } = this.records.read(userId)
    const keysMissingIn = (sent: readonly RemoteTv[]) =>
      keysOf(localTvs.filter(isOneOf(tvs)).filter((tv) => !sent.some((other) => isSameTv(other, tv))))
    this.records.replaceFieldsAfterAnswer(userId, {
      missing: { tvs: keysMissingIn(accountTvs) },
      missingOrAtRisk: { tvs: keysMissingIn(accountTvs.filter(isSafeFromAccidentalUndo)) },
    })
  }

  /**
   * Records which of the user's changes are still owed. `missing` are those that the account doesn't have yet.
   * `missingOrAtRisk` are the same changes and those that another device may still undo by accident. Null if there are
   * none.
   */
  replaceChanges(
    userId: string,
    { missing, missingOrAtRisk }: Record<'missing' | 'missingOrAtRisk', TvChanges | null>,
  ): void {
    const none = { before: null, after: undefined }
    this.records.replaceFieldsAfterAnswer(userId, {
      missing: missing ?? none,
      missingOrAtRisk: missingOrAtRisk ?? none,
    })
  }
}

function changesIn(
  { before, after }: DeepReadonly<Owed>,
  afterIfNotStored: DeepReadonly<TvPreferences>,
): TvChanges | null {
  const completePreferences = (tv: DeepReadonly<TvPreferencesDraft>) =>
    normalizeSettings({ tv: structuredClone(tv) }).tv
  return (
    before && { before: completePreferences(before), after: completePreferences(after ?? afterIfNotStored) }
  )
}

/**
 * Whether a TV is one of those with the given keys. Uses `isSameTv`, because a TV that was added by its IP address may
 * have got a new key since.
 */
const isOneOf = (keys: readonly string[]) => (tv: SavedTv) =>
  keys.some((deviceKey) => isSameTv({ deviceKey }, tv))

const keysOf = (tvs: readonly SavedTv[]): string[] => tvs.map(({ deviceKey }) => deviceKey)
