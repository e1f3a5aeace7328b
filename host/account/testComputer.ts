import type { Schedule } from '../../shared/bridge/automations'
import type { SavedTv } from '../../shared/bridge/settings'
import { RotationStateService } from '../automations/rotationStateService'
import { SchedulerService } from '../automations/schedulerService'
import { AppSettingsService } from '../storage/appSettingsService'
import { AtomicStorageService } from '../storage/atomicStorageService'
import { AccountAutomations } from './accountAutomations'
import { AccountCloudSyncService } from './accountCloudSyncService'
import { AccountSession } from './accountSession'
import { AccountState } from './accountState'
import { OwedAutomations } from './owedAutomations'
import { OwedTvs } from './owedTvs'

/** A computer with all that takes part in keeping an account, and nothing else. */
export function createComputer({
  accountServer,
  folder,
  timeoutMs = 10_000,
}: {
  accountServer: string
  folder: string
  timeoutMs?: number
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
  const scheduler = new SchedulerService({
    storage,
    rotation: new RotationStateService(storage),
    errorLog: { captureError: (error) => ({ message: String(error) }) as never },
    log: () => {},
  })
  const automations = new AccountAutomations({ account, scheduler, owed: new OwedAutomations(storage) })
  const accountState = new AccountState({
    account,
    settings,
    owed: new OwedTvs(storage),
    scheduler,
    automations,
    tray,
    walls,
    addressBooks: { follow: async () => {} },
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
    automations,
    /** Automations from before this computer has spoken to the account. */
    keep: (schedules: Partial<Schedule>[], userId?: string) =>
      storage.atomicWrite('schedulerState', {
        deviceSchedules: userId ? [] : schedules,
        users: userId ? { [userId]: { schedules } } : {},
      }),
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
