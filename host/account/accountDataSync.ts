import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../shared/bridge/automations'
import type { AppSettings, SavedTv, TvPreferences } from '../../shared/bridge/settings'
import { SerialQueue } from '../../shared/serialQueue'
import type { Pushes } from '../window/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { AccountClient } from './accountClient'
import { AccountList } from './accountList'
import type { OwedTvs } from './owedTvs'
import { loggableMessageOf } from '../storage/toLoggable'
import {
  buildRemoteTvStatePayload,
  withLocalOnlyFields,
  applyTvPreferenceChanges,
  mapRemoteTvStateToLocalPreferences,
  mergeLocalTvsIntoRemote,
  withoutChangesAtRisk,
  type RemoteTvState,
  type TvChanges,
  type TvPreferencesDraft,
} from './remoteTvState'
import { userIdIfHasToken, SignedOutMeanwhile, assertStillSignedIn } from './signedInUser'
import { isSameTv, tvKeyOf } from '../../shared/tvKeys'

export interface SyncedState {
  automations: Automation[]
  tvState: RemoteTvState
}

interface Services {
  account: AccountClient
  settings: AppSettingsService
  owed: OwedTvs
  scheduler: {
    hasAutomationsOfRemovedOrAddedTvs(tvKeys: string[]): boolean
    switchAutomationsOfRemovedAndAddedTvs(tvKeys: string[]): Promise<Automation[]>
  }
  automations: {
    syncWithAccount(userId: string): Promise<Automation[]>
    sendNowOrLater(automation: Automation, changed: readonly (keyof Automation)[]): Promise<unknown>
  }
  tray: { updateTrayContextMenu(): Promise<void> }
  walls: { reconcile(): Promise<unknown> }
  oldSavedSends: { moveIntoScenes(): Promise<void> }
  tvDataStores: { changeTvKeys(before: SavedTv[], after: SavedTv[]): Promise<void> }
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
  isConnected(tv: SavedTv): boolean
}

/**
 * For a sync, the TV settings are split into entries: one for each TV, under the TV's key, and one for all other
 * settings, under this key.
 */
const PRIMARY = 'the primary TV'

/** The pauses before a failed sync is repeated, as multiples of `checkAfterMs`. */
const RETRY_FACTORS = [5, 25, 125]

const entriesOf = ({ selectedTVs, primaryTvKey, autoReconnectEnabled }: TvPreferences) =>
  new Map<string, object>([
    [PRIMARY, { primaryTvKey, autoReconnectEnabled }],
    ...selectedTVs.map((tv) => [tv.deviceKey, tv] as const),
  ])

/**
 * Syncs TVs, automations and walls between this computer and the signed-in user's account, in both directions. Syncs of
 * TVs and automations run in one queue. A sync stops if its user signs out.
 */
export class AccountDataSync {
  private readonly queue = new SerialQueue()
  private waitingFullSync: { userId: string; done: Promise<SyncedState | null> } | null = null
  private waitingTvSync: { userId: string; done: Promise<void> } | null = null
  private retry: NodeJS.Timeout | undefined

  private readonly accountTvs: AccountList<RemoteTvState, object>

  constructor(
    private readonly services: Services,
    private readonly checkAfterMs = 1000,
  ) {
    const check = () => this.syncOnlyTvs().catch(logFailedTvSync)
    this.accountTvs = new AccountList((list) => entriesOf(this.asLocal(list)), check, checkAfterMs)
  }

  /**
   * Call after a sign-in, but not after a token refresh: the next sync adds this computer's TVs to the user's account.
   */
  addLocalTvsAtNextSync(userId: string): void {
    this.services.owed.oweAllTvs(userId, this.localTvs().selectedTVs)
  }

  /**
   * Syncs TVs, automations and walls with the account. If another call for the same user is still waiting in the queue,
   * returns its result. Null if no user is signed in, or if the user signs out during the sync. Throws if the sync
   * fails, and repeats it later, because other devices may have changed something.
   */
  syncAll(): Promise<SyncedState | null> {
    return this.syncAllWithRetries(RETRY_FACTORS)
  }

  private async syncAllWithRetries(retryFactors: number[]): Promise<SyncedState | null> {
    clearTimeout(this.retry)
    const userId = this.signedInUser()
    if (!userId) return null
    if (this.waitingFullSync?.userId === userId) return this.waitingFullSync.done
    const entry = {
      userId,
      done: this.queue
        .run(() => {
          if (this.waitingFullSync === entry) this.waitingFullSync = null
          return this.syncTvsAndAutomations(userId)
        })
        // The walls are synced even if the automations or TVs couldn't be read.
        .finally(() => this.syncWalls(userId))
        .catch((error: unknown) => {
          if (!(error instanceof SignedOutMeanwhile)) this.scheduleRetry(retryFactors)
          return ignoreSignOut(error)
        }),
    }
    this.waitingFullSync = entry
    return entry.done
  }

  private scheduleRetry([factor, ...others]: number[]): void {
    if (!factor) return
    const sync = () =>
      this.syncAllWithRetries(others).catch((error: unknown) =>
        console.warn(`Failed to sync with the account again: ${loggableMessageOf(error)}`),
      )
    this.retry = setTimeout(() => void sync(), factor * this.checkAfterMs).unref()
  }

  /**
   * Call after the user has changed their TVs. Returns the settings after the sync. Never throws: if the sync fails, it
   * is repeated later.
   */
  async syncChangedTvs(tvsBefore: TvPreferences): Promise<AppSettings> {
    const { account, owed, settings } = this.services
    const user = account.getSessionUser()
    const after = this.localTvs()
    const added = after.selectedTVs.filter(
      (tv) => !tvsBefore.selectedTVs.some((other) => isSameTv(other, tv)),
    )
    if (user) owed.noteChangedTvs(user.id, { before: tvsBefore, after }, added)
    this.accountTvs.resetRetries()
    await this.syncOnlyTvs().catch(logFailedTvSync)
    return settings.getSettings()
  }

  /** Resolves when all requested syncs of TVs have ended, and their changes were checked on the account. */
  async settled(): Promise<void> {
    await this.queue.waitForTasksQueuedSoFar()
    await this.accountTvs.waitForLastCheck()
  }

  /** Syncs only the TVs. If a call for the same user already waits in the queue, its result is used. */
  private async syncOnlyTvs(): Promise<void> {
    const userId = this.signedInUser()
    if (!userId) return
    if (this.waitingTvSync?.userId === userId) return this.waitingTvSync.done
    const entry = {
      userId,
      done: this.queue.run(() => {
        if (this.waitingTvSync === entry) this.waitingTvSync = null
        return this.syncTvs(userId)
          .catch(ignoreSignOut)
          .then(() => {})
      }),
    }
    this.waitingTvSync = entry
    return entry.done
  }

  private async syncTvsAndAutomations(userId: string): Promise<SyncedState> {
    this.assertStillSignedIn(userId)
    const syncedAutomations = Promise.allSettled([this.services.automations.syncWithAccount(userId)])
    const tvState = await this.syncTvs(userId, syncedAutomations)
    const [automations] = await syncedAutomations
    if (automations.status === 'rejected') throw automations.reason
    return { automations: automations.value, tvState }
  }

  /**
   * Adds this computer's new TVs and the user's other changes to the account's list, and stores the result on both
   * sides. Pass `syncedAutomations` if automations are synced at the same time: storing the TVs also disables the
   * automations of removed TVs, so it must wait until the automations are synced.
   */
  private async syncTvs(userId: string, syncedAutomations?: Promise<unknown>): Promise<RemoteTvState> {
    const { account } = this.services
    let localAtRequest = this.localTvs()
    const edited = this.accountTvs.editOnAccount(userId, {
      read: async () => {
        this.assertStillSignedIn(userId)
        return account.getTvs({ requireList: true })
      },
      deletesAll: ({ tvs }) => tvs.length === 0 && this.localTvs().selectedTVs.length > 0,
      edit: (onAccount) => {
        this.assertStillSignedIn(userId)
        localAtRequest = this.localTvs()
        return this.withLocalChanges(userId, onAccount, localAtRequest)
      },
      write: (next) => account.replaceTvs(next),
    })
    const list = await edited.finally(() => syncedAutomations)
    await this.storeAccountTvs(userId, list, localAtRequest)
    return list
  }

  /** Returns the account's list with the changes that this computer owes it. Null if it already has them all. */
  private withLocalChanges(
    userId: string,
    onAccount: RemoteTvState,
    local: TvPreferences,
  ): RemoteTvState | null {
    const { owed } = this.services
    const unsentTvs = owed.unsentTvsAmong(userId, this.withoutTvsDeletedElsewhere(local, onAccount))
    const changes = owed.changesToSend(userId, local)
    if (!changes) {
      const { state, added, removed } = mergeLocalTvsIntoRemote(onAccount, unsentTvs)
      return added + removed > 0 ? state : null
    }
    const changed = applyTvPreferenceChanges(
      changes.before,
      this.withoutTvsDeletedElsewhere(changes.after, onAccount),
      this.asLocal(onAccount),
      (tv, field) => this.isNewerOnAccount(tv, field, changes.after),
    )
    const { state, added, removed } = mergeLocalTvsIntoRemote(buildRemoteTvStatePayload(changed), unsentTvs)
    const isSame = isDeepStrictEqual(this.asLocal(onAccount), this.completeTvPreferences(changed))
    return isSame && added + removed === 0 ? null : state
  }

  /**
   * Stores the account's list on this computer. `localAtRequest` is the list that this computer had at the time of the
   * request. What the user has changed since then is kept.
   */
  private async storeAccountTvs(
    userId: string,
    list: RemoteTvState,
    localAtRequest: TvPreferences,
  ): Promise<void> {
    const { owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    owed.dropSentTvs(userId, list.tvs, this.isSafeFromAccidentalUndo, local)
    const unsent = owed.unsentTvsAmong(userId, this.withoutTvsDeletedElsewhere(local, list))
    const merged = this.asLocal(mergeLocalTvsIntoRemote(list, unsent).state)
    const next = this.completeTvPreferences(applyTvPreferenceChanges(localAtRequest, local, merged))
    this.updateOwedChanges(userId, merged, next)
    this.accountTvs.noteTakenOverFromAccount(list)
    await this.applyLocalTvPreferences(userId, next)
  }

  /**
   * Records which changes in `next` are still owed to the account, whose list is `onAccount`. Changes that another
   * device may still undo by accident stay owed, so that they are sent again if this happens.
   */
  private updateOwedChanges(userId: string, onAccount: TvPreferences, next: TvPreferences): void {
    const { owed } = this.services
    const sent = owed.changesToSend(userId, this.localTvs())
    const isPrimarySafe = this.accountTvs.isSafeFromAccidentalUndo(PRIMARY)
    const safe = sent
      ? this.completeTvPreferences(
          withoutChangesAtRisk(onAccount, sent, this.isSafeFromAccidentalUndo, isPrimarySafe),
        )
      : onAccount
    owed.replaceChanges(userId, {
      missing: changesBetween(onAccount, next),
      missingOrAtRisk: changesBetween(safe, next),
    })
  }

  private readonly isSafeFromAccidentalUndo = (tv: Partial<SavedTv>): boolean =>
    this.accountTvs.isSafeFromAccidentalUndo(tvKeyOf(tv) ?? '')

  private async applyLocalTvPreferences(userId: string, tv: TvPreferences): Promise<void> {
    const { settings, pushes, tvDataStores, isConnected } = this.services
    const before = settings.current().tv.selectedTVs
    // Keeps the address that this computer has saved for a TV if the account has none, or if Orvella has a connection
    // to the TV. The account's address may be outdated, or come from another home of the user.
    const selectedTVs = tv.selectedTVs.map((one) => {
      const here = before.find(({ deviceKey }) => deviceKey === one.deviceKey)
      return here && (!one.ip || isConnected(here)) ? { ...one, ip: here.ip } : one
    })
    const record = await settings.replaceTvPreferences({ ...tv, selectedTVs })
    if (!isDeepStrictEqual(before, record.tv.selectedTVs))
      pushes.toMainOrOnboardingWindow('settings.onTvsChanged')
    await tvDataStores.changeTvKeys(before, record.tv.selectedTVs)
    await this.switchAutomationsOfRemovedAndAddedTvs(userId, record)
  }

  private async switchAutomationsOfRemovedAndAddedTvs(userId: string, { tv }: AppSettings): Promise<void> {
    const { scheduler, automations, tray } = this.services
    this.assertStillSignedIn(userId)
    const keys = tv.selectedTVs.flatMap((saved) => tvKeyOf(saved) ?? [])
    let changed: Automation[]
    try {
      // Reads the automations from the account first, because the user may have paused or changed them on another
      // computer.
      if (scheduler.hasAutomationsOfRemovedOrAddedTvs(keys))
        await automations.syncWithAccount(userId).catch(() => {})
      this.assertStillSignedIn(userId)
      changed = await scheduler.switchAutomationsOfRemovedAndAddedTvs(keys)
    } catch (error) {
      console.warn(`Failed to switch automations of removed or added TVs: ${loggableMessageOf(error)}`)
      return
    }
    if (changed.length === 0) return
    await Promise.all(
      changed.map((automation) => automations.sendNowOrLater(automation, ['enabled', 'lastError'])),
    )
    await tray.updateTrayContextMenu()
  }

  /**
   * Syncs the walls. Call this after the TVs were synced, because walls refer to TVs. The sync runs outside the queue,
   * so that changes to TVs needn't wait until the thumbnails of scenes are uploaded.
   */
  private async syncWalls(userId: string): Promise<void> {
    const { walls, oldSavedSends } = this.services
    this.assertStillSignedIn(userId)
    await oldSavedSends.moveIntoScenes()
    this.assertStillSignedIn(userId)
    await walls.reconcile()
  }

  /** Adds the fields of TVs that only this computer stores. Missing and invalid values get their defaults. */
  private completeTvPreferences(tv: TvPreferencesDraft): TvPreferences {
    const selectedTVs = withLocalOnlyFields(tv.selectedTVs, this.localTvs().selectedTVs)
    return normalizeSettings({ tv: { ...tv, selectedTVs } }).tv
  }

  /**
   * Whether another device has changed a field of a TV since this computer sent the value in `own`. False if this
   * computer hasn't sent that value yet, because it is the user's latest choice.
   */
  private isNewerOnAccount(tv: Partial<SavedTv>, field: keyof SavedTv, own: TvPreferences): boolean {
    const key = tvKeyOf(tv) ?? ''
    const ownTv = own.selectedTVs.find((other) => isSameTv(other, tv))
    const valueIn = (one: object) => (one as Partial<SavedTv>)[field]
    return (
      this.accountTvs.isLastSentOrStored(key, ownTv, valueIn) &&
      this.accountTvs.isChangedByOthers(key, tv, valueIn)
    )
  }

  /** Leaves out the TVs that this computer has sent to the account, and that another device has deleted there since. */
  private withoutTvsDeletedElsewhere(tv: TvPreferences, list: RemoteTvState): TvPreferences {
    const isKept = (one: SavedTv) =>
      list.tvs.some((other) => isSameTv(other, one)) ||
      !this.accountTvs.isChangedByOthers(one.deviceKey, undefined)
    return { ...tv, selectedTVs: tv.selectedTVs.filter(isKept) }
  }

  /** Converts the account's list into the form in which this computer stores it. */
  private asLocal(list: RemoteTvState): TvPreferences {
    return this.completeTvPreferences(mapRemoteTvStateToLocalPreferences(list))
  }

  private localTvs(): TvPreferences {
    return this.services.settings.current().tv
  }

  private signedInUser(): string | null {
    return userIdIfHasToken(this.services.account)
  }

  private assertStillSignedIn(userId: string): void {
    assertStillSignedIn(this.services.account, userId)
  }
}

/** Null if both lists are the same. */
const changesBetween = (before: TvPreferences, after: TvPreferences): TvChanges | null =>
  isDeepStrictEqual(before, after) ? null : { before, after }

function ignoreSignOut(error: unknown): null {
  if (error instanceof SignedOutMeanwhile) return null
  throw error
}

const logFailedTvSync = (error: unknown): void =>
  console.warn(`Failed to sync TV preferences to cloud: ${loggableMessageOf(error)}`)
