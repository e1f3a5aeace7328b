import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../shared/bridge/automations'
import type { AppSettings, SavedTv, TvPreferences } from '../../shared/bridge/settings'
import { SerialQueue } from '../../shared/serialQueue'
import type { Pushes } from '../window/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { AccountCloudSyncService } from './accountCloudSyncService'
import { AccountList } from './accountList'
import type { OwedTvs } from './owedTvs'
import { loggableMessageOf } from '../storage/loggable'
import {
  buildRemoteTvStatePayload,
  keepLocalOnlyFields,
  applyTvChanges,
  mapRemoteTvStateToLocalPreferences,
  mergeLocalTvsIntoRemote,
  type RemoteTvState,
  type TvPreferencesDraft,
} from './remoteTvState'
import { signedInUser, SignedOutMeanwhile, assertStillSignedIn } from './signedInUser'
import { isSameTv, tvKeyOf } from '../../shared/tvKeys'

export interface HydratedState {
  automations: Automation[]
  tvState: RemoteTvState
}

interface Services {
  account: AccountCloudSyncService
  settings: AppSettingsService
  owed: OwedTvs
  scheduler: { disableAutomationsWithMissingTargetTv(tvKeys: string[]): Promise<Automation[]> }
  automations: {
    join(userId: string): Promise<Automation[]>
    tell(automation: Automation, changed: readonly (keyof Automation)[]): Promise<void>
  }
  tray: { updateTrayContextMenu(): Promise<void> }
  walls: { reconcile(): Promise<unknown> }
  oldSavedSends: { moveIntoScenes(): Promise<void> }
  tvDataStores: { changeTvKeys(before: SavedTv[], after: SavedTv[]): Promise<void> }
  pushes: Pick<Pushes, 'toActiveWindow'>
  isConnected(tv: SavedTv): boolean
}

const PRIMARY = 'the primary TV'

const entriesOf = ({ selectedTVs, primaryTvKey, autoReconnectEnabled }: TvPreferences) =>
  new Map<string, object>([
    [PRIMARY, { primaryTvKey, autoReconnectEnabled }],
    ...selectedTVs.map((tv) => [tv.deviceKey, tv] as const),
  ])

/**
 * Keeps this computer's TVs and automations in line with the signed-in user's account. Except for the sync of walls,
 * all work runs in one queue. Each request and each write first checks that the same user is still signed in.
 */
export class AccountState {
  private readonly queue = new SerialQueue()
  private waitingHydration: { userId: string; done: Promise<HydratedState | null> } | null = null
  private waitingPush: { userId: string; done: Promise<void> } | null = null

  private readonly accountTvs: AccountList<RemoteTvState, object>

  constructor(
    private readonly services: Services,
    checkAfterMs?: number,
  ) {
    const check = () => this.syncTvPreferencesToCloud().catch(warn)
    this.accountTvs = new AccountList((list) => entriesOf(this.asHere(list)), check, checkAfterMs)
  }

  /** Call when a user signs in who wasn't signed in before: the next sync adds this computer's TVs to their account. */
  noteFreshSignIn(userId: string): void {
    this.services.owed.oweAllTvs(userId, this.localTvs().selectedTVs)
  }

  /** Brings the account's data to this computer. Calls for the same user that wait in the queue share one run. */
  async hydrateAccountStateFromCloud(): Promise<HydratedState | null> {
    const userId = this.signedInUser()
    if (!userId) return null
    if (this.waitingHydration?.userId === userId) return this.waitingHydration.done
    const entry = {
      userId,
      done: this.queue
        .run(() => {
          if (this.waitingHydration === entry) this.waitingHydration = null
          return this.hydrate(userId)
        })
        // The walls are synced also if the automations or TVs couldn't be read.
        .finally(() => this.reconcileWalls(userId))
        .catch(ignoreSignOut),
    }
    this.waitingHydration = entry
    return entry.done
  }

  /** Call after the user has changed their TVs; `before` is the old list. Returns the settings after the sync. */
  async tvPreferencesChanged(before: TvPreferences): Promise<AppSettings> {
    const { account, owed, settings } = this.services
    const user = account.getSessionUser()
    const after = this.localTvs()
    const added = after.selectedTVs.filter((tv) => !before.selectedTVs.some((other) => isSameTv(other, tv)))
    if (user) owed.noteChange(user.id, { before, after }, added)
    this.accountTvs.noteEdit()
    await this.syncTvPreferencesToCloud().catch(warn)
    return settings.getSettings()
  }

  /** Resolves when all requested syncs of TVs have ended, and their changes were found on the account. */
  async settled(): Promise<void> {
    await this.queue.idle()
    await this.accountTvs.settled()
  }

  /** Sends this computer's changes to the account. Calls that wait in the queue share one run. */
  private async syncTvPreferencesToCloud(): Promise<void> {
    const userId = this.signedInUser()
    if (!userId) return
    if (this.waitingPush?.userId === userId) return this.waitingPush.done
    const entry = {
      userId,
      done: this.queue.run(() => {
        if (this.waitingPush === entry) this.waitingPush = null
        return this.joinTvs(userId)
          .catch(ignoreSignOut)
          .then(() => {})
      }),
    }
    this.waitingPush = entry
    return entry.done
  }

  private async hydrate(userId: string): Promise<HydratedState> {
    this.assertStillSignedIn(userId)
    const [joined] = await Promise.allSettled([this.services.automations.join(userId)])
    const tvState = await this.joinTvs(userId)
    if (joined.status === 'rejected') throw joined.reason
    return { automations: joined.value, tvState }
  }

  /**
   * Adds this computer's new TVs and the user's other changes to the account's list, and stores the result on both
   * sides.
   */
  private async joinTvs(userId: string): Promise<RemoteTvState> {
    const { account, owed } = this.services
    let asked = this.localTvs()
    const isNewer = (tv: Partial<SavedTv>, field: keyof SavedTv) =>
      this.accountTvs.isNewer(tvKeyOf(tv) ?? '', tv, (one) => (one as Partial<SavedTv>)[field])
    const list = await this.accountTvs.change(userId, {
      read: async () => {
        this.assertStillSignedIn(userId)
        return account.getTvs({ requireList: true })
      },
      deletesAll: ({ tvs }) => tvs.length === 0 && this.localTvs().selectedTVs.length > 0,
      edit: (held) => {
        this.assertStillSignedIn(userId)
        asked = this.localTvs()
        const changes = owed.changes(userId, asked)
        const changed = changes
          ? applyTvChanges(
              changes.before,
              this.withoutDeleted(changes.after, held),
              this.asHere(held),
              isNewer,
            )
          : null
        const { state, added, removed } = mergeLocalTvsIntoRemote(
          changed ? buildRemoteTvStatePayload(changed) : held,
          owed.among(userId, this.withoutDeleted(asked, held)),
        )
        const isSame = !changed || isDeepStrictEqual(this.asHere(held), this.completed(changed))
        return isSame && added === 0 && removed === 0 ? null : state
      },
      write: (next) => account.replaceTvs(next),
    })
    await this.storeAccountTvs(userId, list, asked)
    return list
  }

  /**
   * Stores the account's list on this computer. `asked` is the local list at the time of the request: what the user has
   * changed since then is kept.
   */
  private async storeAccountTvs(userId: string, list: RemoteTvState, asked: TvPreferences): Promise<void> {
    const { owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    const isOpen = (tv: Partial<SavedTv>) => !this.accountTvs.isSure(tvKeyOf(tv) ?? '')
    const isSure = (tv: Partial<SavedTv>) => !isOpen(tv)
    owed.settle(userId, list.tvs.filter(isSure), local)
    const missing = owed.among(userId, this.withoutDeleted(local, list))
    const answered = this.asHere(mergeLocalTvsIntoRemote(list, missing).state)
    const after = this.completed(applyTvChanges(asked, local, answered))
    const sent = owed.changes(userId, local)
    const onlyOpen = (tv: TvPreferences) => ({
      ...(this.accountTvs.isSure(PRIMARY) ? answered : tv),
      selectedTVs: tv.selectedTVs.filter(isOpen),
    })
    // The list that the account would have without the changes that may still be undone by other devices.
    const before = sent
      ? this.completed(applyTvChanges(onlyOpen(sent.after), onlyOpen(sent.before), answered))
      : answered
    owed.setChanges(userId, isDeepStrictEqual(after, before) ? null : { before, after })
    this.accountTvs.noteTaken(list)
    await this.applyLocalTvPreferences(userId, after)
  }

  private async applyLocalTvPreferences(userId: string, tv: TvPreferences): Promise<void> {
    const { settings, pushes, tvDataStores, isConnected } = this.services
    const before = settings.current().tv.selectedTVs
    // The account's address may be missing or outdated, or come from another home of the user.
    const selectedTVs = tv.selectedTVs.map((one) => {
      const here = before.find(({ deviceKey }) => deviceKey === one.deviceKey)
      return here && (!one.ip || isConnected(here)) ? { ...one, ip: here.ip } : one
    })
    const record = await settings.replaceTvPreferences({ ...tv, selectedTVs })
    if (!isDeepStrictEqual(before, record.tv.selectedTVs)) pushes.toActiveWindow('settings.onTvsChanged')
    await tvDataStores.changeTvKeys(before, record.tv.selectedTVs)
    await this.disableAutomationsOfRemovedTvs(userId, record)
  }

  private async disableAutomationsOfRemovedTvs(userId: string, { tv }: AppSettings): Promise<void> {
    const { scheduler, automations, tray } = this.services
    this.assertStillSignedIn(userId)
    const keys = tv.selectedTVs.flatMap((saved) => tvKeyOf(saved) ?? [])
    let disabled: Automation[]
    try {
      disabled = await scheduler.disableAutomationsWithMissingTargetTv(keys)
    } catch (error) {
      console.warn(`Failed to disable schedules with missing TVs: ${loggableMessageOf(error)}`)
      return
    }
    if (disabled.length === 0) return
    await Promise.all(disabled.map((automation) => automations.tell(automation, ['enabled', 'lastError'])))
    await tray.updateTrayContextMenu()
  }

  /**
   * Syncs the walls. Call this after the TVs were synced, because walls refer to TVs. It runs outside the queue, so
   * that changes to TVs needn't wait until the pictures of walls are uploaded.
   */
  private async reconcileWalls(userId: string): Promise<void> {
    const { walls, oldSavedSends } = this.services
    this.assertStillSignedIn(userId)
    try {
      await oldSavedSends.moveIntoScenes()
      this.assertStillSignedIn(userId)
      await walls.reconcile()
    } catch (error) {
      if (error instanceof SignedOutMeanwhile) throw error
      console.warn(`[WallSync] Couldn't sync walls with the account: ${loggableMessageOf(error)}`)
    }
  }

  /**
   * Adds the fields that only this computer knows of its TVs, and fills in defaults in the same way as the settings.
   */
  private completed(tv: TvPreferencesDraft): TvPreferences {
    const selectedTVs = keepLocalOnlyFields(tv.selectedTVs, this.localTvs().selectedTVs)
    return normalizeSettings({ tv: { ...tv, selectedTVs } }).tv
  }

  /** Leaves out the TVs that another device has deleted from the account's `list` since they were sent. */
  private withoutDeleted(tv: TvPreferences, list: RemoteTvState): TvPreferences {
    const isKept = (one: SavedTv) =>
      list.tvs.some((other) => isSameTv(other, one)) || !this.accountTvs.isNewer(one.deviceKey, undefined)
    return { ...tv, selectedTVs: tv.selectedTVs.filter(isKept) }
  }

  /** The account's list as this computer would store it. */
  private asHere(list: RemoteTvState): TvPreferences {
    return this.completed(mapRemoteTvStateToLocalPreferences(list))
  }

  private localTvs(): TvPreferences {
    return this.services.settings.current().tv
  }

  private signedInUser(): string | null {
    return signedInUser(this.services.account)
  }

  private assertStillSignedIn(userId: string): void {
    assertStillSignedIn(this.services.account, userId)
  }
}

function ignoreSignOut(error: unknown): null {
  if (error instanceof SignedOutMeanwhile) return null
  throw error
}

const warn = (error: unknown): void =>
  console.warn(`Failed to sync TV preferences to cloud: ${loggableMessageOf(error)}`)
