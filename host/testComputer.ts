import { join } from 'node:path'
import { showsFilesOfThisComputer } from '../shared/automations/automationPictures'
import { stepsOf } from '../shared/automations/automationActions'
import type { Automation } from '../shared/bridge/automations'
import type { SavedTv } from '../shared/bridge/settings'
import { PictureCycles } from './automations/steps/pictureCycles'
import type { Clock } from './automations/runs/automationTimers'
import { SchedulerService } from './automations/schedulerService'
import { OldSavedSends } from './walls/oldSavedSends'
import type { FindSource } from './scenes/cloudScene'
import { SceneService } from './scenes/sceneService'
import { AppSettingsService } from './storage/appSettingsService'
import { AtomicStorageService } from './storage/atomicStorageService'
import { OwedWalls } from './walls/owedWalls'
import { TvDataStores } from './tv/tvDataStores'
import { WallCloudSync } from './walls/wallCloudSync'
import { RecentSends } from './walls/recentSends'
import { AccountAutomations } from './automations/account/accountAutomations'
import { AccountClient } from './account/accountClient'
import { AccountSession } from './signIn/accountSession'
import { AccountDataSync } from './account/accountDataSync'
import { OwedAutomations } from './automations/account/owedAutomations'
import { OwedTvs } from './account/owedTvs'

/** Creates only those services of a host that take part in the sync with an account. */
export function createTestComputer({
  accountServer,
  folder,
  timeoutMs = 10_000,
  checkAfterMs = 0,
  clock,
  findSource = () => null,
}: {
  accountServer: string
  folder: string
  timeoutMs?: number
  checkAfterMs?: number
  clock?: Clock
  findSource?: FindSource
}) {
  const storage = new AtomicStorageService({ folder, key: 'test' })
  storage.openForWriting()
  const settings = new AppSettingsService(storage)
  const account = new AccountClient({ baseUrl: accountServer, timeoutMs })
  const tray = {
    updates: 0,
    async updateTrayContextMenu() {
      this.updates += 1
    },
  }
  const scenes = new SceneService(storage, join(folder, 'scenes'))
  const recentSends = new RecentSends(storage, join(folder, 'wall-setups'))
  const pictureCycles = new PictureCycles(storage, clock)
  const scheduler = new SchedulerService({
    storage,
    pictureCycles,
    errorLog: { captureError: (error) => ({ message: String(error) }) as never },
    log: () => {},
    clock,
  })
  const automations = new AccountAutomations({
    account,
    scheduler,
    owed: new OwedAutomations(storage, scheduler),
    needsThisComputer: async (action) => stepsOf(action).some(showsFilesOfThisComputer),
  })
  const walls = new WallCloudSync(
    {
      cloud: account,
      settings,
      scenes,
      recentSends,
      automations,
      owed: new OwedWalls(storage),
      readSources: async () => findSource,
    },
    checkAfterMs,
  )
  const accountDataSync = new AccountDataSync(
    {
      account,
      settings,
      owed: new OwedTvs(storage),
      scheduler,
      automations,
      tray,
      walls,
      oldSavedSends: new OldSavedSends(recentSends, scenes),
      tvDataStores: new TvDataStores(
        { withOldAddressKeys: () => [], others: () => [automations, walls] },
        storage,
      ),
      pushes: { toMainOrOnboardingWindow() {} },
      isConnected: () => false,
    },
    checkAfterMs,
  )
  const callbacks = { forgetLastResult() {} }
  const session = new AccountSession({ settings, account, accountDataSync, callbacks, scheduler, tray })

  return {
    storage,
    settings,
    account,
    accountDataSync,
    session,
    scheduler,
    pictureCycles,
    automations,
    /** Stores automations on this computer. With `userId`, stores them in this user's list, as earlier versions did. */
    storeAutomations: (automations: Partial<Automation>[], userId?: string) =>
      storage.atomicWrite('schedulerState', {
        deviceSchedules: userId ? [] : automations,
        users: userId ? { [userId]: { schedules: automations } } : {},
      }),
    /** Makes every write fail until the returned function is called. */
    fillDisk() {
      storage['writable'] = false
      return () => void (storage['writable'] = true)
    },
    tray,
    walls,
    scenes,
    recentSends,
    /** Resolves when all requested syncs with the account have ended. */
    async settled() {
      await accountDataSync.settled()
      // Waits for earlier uploads of scenes. They are sent one after another, so they have ended when this empty one
      // ends.
      await walls.pushScene('')
      await walls.settled()
    },
    tvs: () => settings.current().tv.selectedTVs.map(({ deviceKey }) => deviceKey),
    /** Saves a changed list of TVs and syncs it with the account, as the window's request does. */
    async changeTvs(selectedTVs: Partial<SavedTv>[], primaryTvIp?: string) {
      const before = settings.current().tv
      await settings.updateTvPreferences({ selectedTVs, primaryTvIp })
      const stored = await accountDataSync.syncChangedTvs(before)
      await accountDataSync.settled()
      return stored
    },
  }
}
