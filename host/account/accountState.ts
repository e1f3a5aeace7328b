import { isDeepStrictEqual } from 'node:util'
import type { Schedule } from '../../shared/bridge/automations'
import type { AppSettings, SavedTv, TvPreferences } from '../../shared/bridge/settings'
import { SerialQueue } from '../../shared/serialQueue'
import type { SchedulerService } from '../automations/schedulerService'
import type { Tray } from '../desktop/tray/tray'
import type { WindowServices } from '../desktop/windowServices'
import type { KeptSetups } from '../scenes/keptSetups'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { AddressBooks } from '../tv/addressBooks'
import { buildTvDeviceKey, poolKeyOf } from '../tv/identity'
import type { WallCloudSync } from '../walls/wallCloudSync'
import type { AccountAutomations } from './accountAutomations'
import type { AccountCloudSyncService } from './accountCloudSyncService'
import type { OwedTvs } from './owedTvs'
import { reasonOf } from './reasonOf'
import {
  buildRemoteTvStatePayload,
  isRemoteTvStateEmpty,
  isSameAccountTv,
  keepLocalOnlyFields,
  layTvChanges,
  mapRemoteTvStateToLocalPreferences,
  mergeLocalTvsIntoRemote,
  type RemoteTvState,
  type TvPreferencesDraft,
} from './remoteTvState'
import { signedInUser, SignedOutMeanwhile, assertStillSignedIn } from './signedInUser'

export interface HydratedState {
  automations: Schedule[]
  tvState: RemoteTvState
}

interface Services {
  account: AccountCloudSyncService
  settings: AppSettingsService
  owed: OwedTvs
  scheduler: SchedulerService
  automations: AccountAutomations
  tray: Pick<Tray, 'updateTrayContextMenu'>
  walls: Pick<WallCloudSync, 'reconcile' | 'followTv'>
  keptSetups: Pick<KeptSetups, 'moveIntoScenes'>
  addressBooks: Pick<AddressBooks, 'follow'>
  windowServices: Pick<WindowServices, 'pool'>
}

/**
 * Keeps this computer's TVs and automations in line with the signed-in user's account. All of it runs in one
 * queue, and before each request and each write it makes sure that the user it began with is still there.
 */
export class AccountState {
  private readonly queue = new SerialQueue()
  private waitingHydration: { userId: string; done: Promise<HydratedState | null> } | null = null
  private waitingPush: { userId: string; done: Promise<void> } | null = null

  constructor(private readonly services: Services) {}

  /** Somebody has signed in here who wasn't before: their account is to get this computer's TVs. */
  noteFreshSignIn(userId: string): void {
    this.services.owed.begin(userId, this.localTvs().selectedTVs)
  }

  /** Reports of one user that wait for their turn share one hydration. */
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
        .then(async (state) => {
          await this.reconcileWalls(userId)
          return state
        })
        .catch(ignoreSignOut),
    }
    this.waitingHydration = entry
    return entry.done
  }

  /** After the user has changed their TVs; `before` is the list as it was. Answers the settings as they are then. */
  async tvPreferencesChanged(before: TvPreferences): Promise<AppSettings> {
    const { account, owed, settings } = this.services
    const user = account.getSessionUser()
    const { selectedTVs } = this.localTvs()
    const isNew = (tv: (typeof selectedTVs)[number]) =>
      !before.selectedTVs.some((other) => isSameAccountTv(other, tv))
    if (user) owed.noteChange(user.id, before, selectedTVs.filter(isNew))
    await this.syncTvPreferencesToCloud().catch((error: unknown) =>
      console.warn(`Failed to sync TV preferences to cloud: ${reasonOf(error)}`),
    )
    return settings.getSettings()
  }

  /** Sends what has changed here. Changes that wait for their turn go together. */
  private async syncTvPreferencesToCloud(): Promise<void> {
    const userId = this.signedInUser()
    if (!userId) return
    if (this.waitingPush?.userId === userId) return this.waitingPush.done
    const entry = {
      userId,
      done: this.queue.run(() => {
        if (this.waitingPush === entry) this.waitingPush = null
        return this.push(userId)
          .catch(ignoreSignOut)
          .then(() => {})
      }),
    }
    this.waitingPush = entry
    return entry.done
  }

  /** Another computer may have changed the account's list since this one last saw it. */
  private async push(userId: string): Promise<void> {
    this.assertStillSignedIn(userId)
    await this.joinTvs(userId, await this.services.account.getTvs({ requireList: true }))
  }

  private async hydrate(userId: string): Promise<HydratedState> {
    const { account, automations } = this.services
    this.assertStillSignedIn(userId)
    const reads = [automations.join(userId), account.getTvs({ requireList: true })] as const
    // When one of them fails, the other still changes this computer's lists, so the caller waits for both.
    await Promise.allSettled(reads)
    const [joined, accountTvs] = await Promise.all(reads)
    return { automations: joined, tvState: await this.joinTvs(userId, accountTvs) }
  }

  /** The account's list holds, with the TVs that it lacks and whatever else its user has changed here. */
  private async joinTvs(userId: string, remote: RemoteTvState): Promise<RemoteTvState> {
    const { account, owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    const before = owed.before(userId)
    const { state, added, removed } = isRemoteTvStateEmpty(remote)
      ? { state: buildRemoteTvStatePayload(local), added: local.selectedTVs.length, removed: 0 }
      : mergeLocalTvsIntoRemote(remote, owed.among(userId, local))
    const next = before
      ? buildRemoteTvStatePayload(layTvChanges(before, local, mapRemoteTvStateToLocalPreferences(state)))
      : state
    const answer = added || removed || before ? await account.replaceTvs(next) : remote
    await this.takeTvs(userId, answer, local)
    return answer
  }

  /** Makes an answer of the account this computer's list, with what the user has changed since it was `asked` for. */
  private async takeTvs(userId: string, remote: RemoteTvState, asked: TvPreferences): Promise<void> {
    const { owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    owed.settle(userId, remote.tvs, local)
    const { state } = mergeLocalTvsIntoRemote(remote, owed.among(userId, local))
    const answered = this.completed(mapRemoteTvStateToLocalPreferences(state))
    const next = this.completed(layTvChanges(asked, local, answered))
    owed.setBefore(userId, isDeepStrictEqual(next, answered) ? null : answered)
    await this.applyLocalTvPreferences(userId, next)
  }

  private async applyLocalTvPreferences(userId: string, tv: TvPreferences): Promise<void> {
    const { settings, addressBooks, windowServices } = this.services
    const before = settings.current().tv.selectedTVs
    const record = await settings.replaceTvPreferences(tv)
    await addressBooks.follow(before, record.tv.selectedTVs)
    await this.followTvs(before, record.tv.selectedTVs)
    windowServices.pool?.connectedTv?.setAutoReconnectEnabled(record.tv.autoReconnectEnabled)
    await this.disableSchedulesWithRemovedTargets(userId, record)
  }

  /** A TV that was added by its address has got its own key from the account: what is aimed at it goes along. */
  private async followTvs(before: readonly SavedTv[], now: readonly SavedTv[]): Promise<void> {
    const { scheduler, automations, walls } = this.services
    for (const tv of before) {
      if (now.some(({ deviceKey }) => deviceKey === tv.deviceKey)) continue
      const renamed = now.find((other) => isSameAccountTv(other, tv))
      if (!renamed) continue
      const moved = await scheduler.followTv(tv.deviceKey, renamed.deviceKey)
      await Promise.all(moved.map((schedule) => automations.tell(schedule, ['targetDeviceKey'])))
      await walls.followTv(poolKeyOf(tv), poolKeyOf(renamed))
    }
  }

  private async disableSchedulesWithRemovedTargets(userId: string, { tv }: AppSettings): Promise<void> {
    const { scheduler, automations, tray } = this.services
    this.assertStillSignedIn(userId)
    const keys = tv.selectedTVs.flatMap((saved) => buildTvDeviceKey(saved) ?? [])
    let disabled: Schedule[]
    try {
      disabled = await scheduler.disableSchedulesWithMissingTargetTv(keys)
    } catch (error) {
      console.warn(`Failed to disable schedules with missing TVs: ${reasonOf(error)}`)
      return
    }
    if (disabled.length === 0) return
    await Promise.all(disabled.map((schedule) => automations.tell(schedule, ['enabled', 'lastError'])))
    await tray.updateTrayContextMenu()
  }

  /** Last, because walls name TVs, and outside the queue: a TV's change must not wait for pictures of walls. */
  private async reconcileWalls(userId: string): Promise<void> {
    const { walls, keptSetups } = this.services
    this.assertStillSignedIn(userId)
    try {
      await keptSetups.moveIntoScenes()
      this.assertStillSignedIn(userId)
      await walls.reconcile()
    } catch (error) {
      if (error instanceof SignedOutMeanwhile) throw error
      console.warn(`[WallSync] Couldn't sync walls with the account: ${reasonOf(error)}`)
    }
  }

  /** As the settings will keep it, with what only this computer has learned about its TVs. */
  private completed(tv: TvPreferencesDraft): TvPreferences {
    const selectedTVs = keepLocalOnlyFields(tv.selectedTVs, this.localTvs().selectedTVs)
    return normalizeSettings({ tv: { ...tv, selectedTVs } }).tv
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
