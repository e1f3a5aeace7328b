import type { Schedule } from '../../shared/bridge/automations'
import type { SavedTv, SessionUser } from '../../shared/bridge/settings'
import { schedulerStandIn, type SchedulerPort } from '../automations/schedulerPort'
import { AppSettingsService } from '../storage/appSettingsService'
import { AtomicStorageService } from '../storage/atomicStorageService'
import { AccountCloudSyncService } from './accountCloudSyncService'
import { AccountSession } from './accountSession'
import { AccountState } from './accountState'
import { OwedTvs } from './owedTvs'

/** Keeps automations as the real scheduler does, and arms none. */
export class PaperScheduler implements SchedulerPort {
  own: Schedule[] = []
  readonly ofUsers = new Map<string, Schedule[]>()
  user: SessionUser | null = null
  initialize = schedulerStandIn.initialize
  runScheduleById = schedulerStandIn.runScheduleById
  shutdown = schedulerStandIn.shutdown

  async setSessionUser(user: SessionUser | null) {
    this.user = user
  }
  getSessionUser() {
    return this.user
  }
  async getSchedulesSyncSnapshot() {
    return [...this.own, ...(await this.getSyncableSchedulesSnapshot())]
  }
  async getSyncableSchedulesSnapshot() {
    return this.ofUsers.get(this.user?.id ?? '') ?? []
  }
  async replaceCurrentUserAccountSchedules(schedules: Schedule[], ownFromNow: Schedule[] = []) {
    if (!this.user) throw new Error('Sign in to use automations')
    const local = ownFromNow.map((schedule) => ({ ...schedule, storageScope: 'local' as const }))
    this.own = [...this.own, ...local].filter(({ id }) => !schedules.some((other) => other.id === id))
    this.ofUsers.set(this.user.id, schedules)
    return this.getSchedulesSyncSnapshot()
  }
  async disableSchedulesWithMissingTargetTv(deviceKeys: string[]) {
    const gone = (await this.getSchedulesSyncSnapshot()).filter(
      ({ enabled, targetDeviceKey }) => enabled && targetDeviceKey && !deviceKeys.includes(targetDeviceKey),
    )
    return gone.map((schedule) =>
      Object.assign(schedule, { enabled: false, lastError: 'Target TV is no longer available' }),
    )
  }
}

/** A computer with all that takes part in keeping an account, and nothing else. */
export function createComputer({
  accountServer,
  folder,
  timeoutMs = 10_000,
  scheduler = new PaperScheduler(),
}: {
  accountServer: string
  folder: string
  timeoutMs?: number
  scheduler?: PaperScheduler
}) {
  const storage = new AtomicStorageService({ folder, key: 'test' })
  storage.open()
  const settings = new AppSettingsService(storage)
  const account = new AccountCloudSyncService({ baseUrl: accountServer, timeoutMs })
  const tray = {
    updates: 0,
    async updateTrayContextMenu() {
      this.updates += 1
    },
  }
  const walls = {
    reconciled: 0,
    async moveSetupsIntoScenes() {},
    reconcile: async () => (walls.reconciled += 1),
  }
  const accountState = new AccountState({
    account,
    settings,
    owed: new OwedTvs(storage),
    scheduler,
    tray,
    walls,
    ofWindow: { mainConnection: null },
  })
  const callbacks = { forgetPending() {} }
  const session = new AccountSession({ settings, account, accountState, callbacks, scheduler, tray })

  return {
    settings,
    account,
    accountState,
    session,
    scheduler,
    tray,
    walls,
    tvs: () => settings.current().tv.selectedTVs.map(({ deviceKey }) => deviceKey),
    /** What the bridge does when a person changes their TVs. */
    async changeTvs(selectedTVs: Partial<SavedTv>[], primaryTvIp?: string) {
      const before = settings.current().tv
      await settings.updateTvPreferences({ selectedTVs, primaryTvIp })
      return accountState.tvPreferencesChanged(before)
    },
  }
}
