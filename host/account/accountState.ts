import { isDeepStrictEqual } from 'node:util'
import type { Schedule } from '../../shared/bridge/automations'
import type { AppSettings, TvPreferences } from '../../shared/bridge/settings'
import { SerialQueue } from '../../shared/serialQueue'
import type { SchedulerService } from '../automations/schedulerService'
import type { Pushes } from '../bridge/pushes'
import type { Tray } from '../desktop/tray/tray'
import type { KeptSetups } from '../scenes/keptSetups'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { TvRecords } from '../tv/tvRecords'
import type { WallCloudSync } from '../walls/wallCloudSync'
import type { AccountAutomations } from './accountAutomations'
import type { AccountCloudSyncService } from './accountCloudSyncService'
import type { OwedTvs } from './owedTvs'
import { reasonOf } from './reasonOf'
import {
  buildRemoteTvStatePayload,
  isRemoteTvStateEmpty,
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
  walls: Pick<WallCloudSync, 'reconcile'>
  keptSetups: Pick<KeptSetups, 'moveIntoScenes'>
  tvRecords: Pick<TvRecords, 'followTvs'>
  pushes: Pick<Pushes, 'toActiveWindow'>
}

/**
 * Keeps this computer's TVs and automations in line with the signed-in user's account. Except for the sync of walls,
 * all work runs in one queue. Each request and each write first checks that the same user is still signed in.
 */
export class AccountState {
  private readonly queue = new SerialQueue()
  private waitingHydration: { userId: string; done: Promise<HydratedState | null> } | null = null
  private waitingPush: { userId: string; done: Promise<void> } | null = null

  constructor(private readonly services: Services) {}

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
        .then(async (state) => {
          await this.reconcileWalls(userId)
          return state
        })
        .catch(ignoreSignOut),
    }
    this.waitingHydration = entry
    return entry.done
  }

  /** Call after the user has changed their TVs; `before` is the old list. Returns the settings after the sync. */
  async tvPreferencesChanged(before: TvPreferences): Promise<AppSettings> {
    const { account, owed, settings } = this.services
    const user = account.getSessionUser()
    const { selectedTVs } = this.localTvs()
    const isNew = (tv: (typeof selectedTVs)[number]) =>
      !before.selectedTVs.some((other) => isSameTv(other, tv))
    if (user) owed.noteChange(user.id, before, selectedTVs.filter(isNew))
    await this.syncTvPreferencesToCloud().catch((error: unknown) =>
      console.warn(`Failed to sync TV preferences to cloud: ${reasonOf(error)}`),
    )
    return settings.getSettings()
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
        return this.push(userId)
          .catch(ignoreSignOut)
          .then(() => {})
      }),
    }
    this.waitingPush = entry
    return entry.done
  }

  /** Reads the account's list first, because another computer may have changed it. */
  private async push(userId: string): Promise<void> {
    this.assertStillSignedIn(userId)
    await this.joinTvs(userId, await this.services.account.getTvs({ requireList: true }))
  }

  private async hydrate(userId: string): Promise<HydratedState> {
    const { account, automations } = this.services
    this.assertStillSignedIn(userId)
    const reads = [automations.join(userId), account.getTvs({ requireList: true })] as const
    // Waits for both requests, even if one fails, because `join` also changes this computer's automations.
    await Promise.allSettled(reads)
    const [joined, accountTvs] = await Promise.all(reads)
    return { automations: joined, tvState: await this.joinTvs(userId, accountTvs) }
  }

  /**
   * Adds this computer's new TVs and the user's other changes to the account's list, and stores the result on both
   * sides.
   */
  private async joinTvs(userId: string, remote: RemoteTvState): Promise<RemoteTvState> {
    const { account, owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    const before = owed.before(userId)
    const { state, added, removed } = isRemoteTvStateEmpty(remote)
      ? { state: buildRemoteTvStatePayload(local), added: local.selectedTVs.length, removed: 0 }
      : mergeLocalTvsIntoRemote(remote, owed.among(userId, local))
    const next = before
      ? buildRemoteTvStatePayload(applyTvChanges(before, local, mapRemoteTvStateToLocalPreferences(state)))
      : state
    const answer = added || removed || before ? await account.replaceTvs(next) : remote
    await this.takeTvs(userId, answer, local)
    return answer
  }

  /**
   * Stores the account's answer as this computer's list. `asked` is the local list at the time of the request: what the
   * user has changed since then is kept.
   */
  private async takeTvs(userId: string, remote: RemoteTvState, asked: TvPreferences): Promise<void> {
    const { owed } = this.services
    this.assertStillSignedIn(userId)
    const local = this.localTvs()
    owed.settle(userId, remote.tvs, local)
    const { state } = mergeLocalTvsIntoRemote(remote, owed.among(userId, local))
    const answered = this.completed(mapRemoteTvStateToLocalPreferences(state))
    const next = this.completed(applyTvChanges(asked, local, answered))
    owed.setBefore(userId, isDeepStrictEqual(next, answered) ? null : answered)
    await this.applyLocalTvPreferences(userId, next)
  }

  private async applyLocalTvPreferences(userId: string, tv: TvPreferences): Promise<void> {
    const { settings, pushes, tvRecords } = this.services
    const before = settings.current().tv.selectedTVs
    const record = await settings.replaceTvPreferences(tv)
    if (!isDeepStrictEqual(before, record.tv.selectedTVs)) pushes.toActiveWindow('settings.onTvsChanged')
    await tvRecords.followTvs(before, record.tv.selectedTVs)
    await this.disableSchedulesWithRemovedTargets(userId, record)
  }

  private async disableSchedulesWithRemovedTargets(userId: string, { tv }: AppSettings): Promise<void> {
    const { scheduler, automations, tray } = this.services
    this.assertStillSignedIn(userId)
    const keys = tv.selectedTVs.flatMap((saved) => tvKeyOf(saved) ?? [])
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

  /**
   * Syncs the walls. Call this after the TVs were synced, because walls refer to TVs. It runs outside the queue, so
   * that changes to TVs needn't wait until the pictures of walls are uploaded.
   */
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

  /**
   * Adds the fields that only this computer knows of its TVs, and fills in defaults in the same way as the settings.
   */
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
