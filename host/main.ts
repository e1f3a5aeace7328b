import { messageOf } from '../shared/messageOf'
import { registerAuthProtocolClient } from './signIn/registerAuthProtocolClient'
import { startScheduler } from './automations/startScheduler'
import { registerHandlers } from './bridge/handlers'
import { createPageHandlers } from './window/pageHandlers'
import { setMenuAndAboutPanel } from './desktop/applicationMenu'
import {
  exitIfSmokeTest,
  openStorageOrExitIfRunning,
  listenToLaunches,
  registerQuitHandlers,
  registerPowerMonitorHandlers,
} from './desktop/lifecycle'
import { openFirstWindow } from './desktop/applicationWindows'
import { updateWallsWhenTvsRotate } from './walls/updateWallsWhenTvsRotate'
import { createHost } from './host'
import type { HostOptions, Host } from './host'
import { runStepsInOrder, startStepsWithoutWaiting } from './steps'
import type { Step } from './steps'

const loadSteps: Step[] = [
  {
    name: "keep the account's record of the art on each TV",
    run: ({ sentArt, sentArtCloudSync }) => sentArt.setListener(sentArtCloudSync),
  },
  {
    name: 'keep the walls the same as on the account',
    run: ({ wallSync, pushes }) => {
      wallSync.onChanged = () => {
        pushes.toMainOrOnboardingWindow('walls.onSynced')
        pushes.toMainOrOnboardingWindow('walls.onSetupsChanged', {})
        pushes.toMainOrOnboardingWindow('scenes.onChanged', {})
      }
    },
  },
  {
    name: 'announce art that another device recorded',
    run: ({ sentArtCloudSync, sentArtReconciler }) => {
      sentArtCloudSync.onPiecesAdded = () => sentArtReconciler.notifyWindowSoon()
    },
  },
  { name: 'answer a smoke test', run: exitIfSmokeTest, vital: true },
  { name: 'check that no other copy runs', run: openStorageOrExitIfRunning, vital: true },
  { name: 'listen to launches and opened links', run: listenToLaunches },
  {
    name: 'ask before quitting',
    run: (host) =>
      registerQuitHandlers(host, {
        whenQuitting: () => startStepsWithoutWaiting(quitSteps, host),
        afterWindowsClosed: () => startStepsWithoutWaiting(lastSteps, host),
      }),
  },
]

const readySteps: Step[] = [
  { name: 'serve the page', run: (host) => host.desktop.setPageHandlers(createPageHandlers(host)) },
  { name: 'register the address scheme of sign-ins', run: registerAuthProtocolClient },
  {
    name: 'mark collection syncs that were cut off',
    run: ({ library }) => library.markActiveTvSyncsInterrupted(),
  },
  { name: 'update walls when TVs rotate', run: updateWallsWhenTvsRotate },
  {
    name: 'move the data that earlier versions stored under the addresses of TVs',
    run: ({ tvDataStores, settings }) =>
      tvDataStores.copyDataFromAddressesToKeysOnce(settings.current().tv.selectedTVs),
  },
  {
    name: 'open the collections library',
    // This step isn't awaited, because the library's disk may be slow or disconnected. Requests for collections wait
    // until it has ended.
    run: ({ library, settings }) => void library.configureLibrary(settings.current().library),
  },
  {
    name: 'tell other computers that share the library what was sent to TVs',
    run: ({ sentFilesOfComputers }) => sentFilesOfComputers.keepShared(),
  },
  {
    name: 'tell the account client who was signed in',
    run: ({ account, settings }) => account.setSession(settings.current().auth.sessionUser),
  },
  {
    name: 'note whose walls an earlier version has synced',
    run: ({ settings, wallSync }) => wallSync.assignOldWallsToLastUser(settings.current().auth.sessionUser),
  },
  { name: 'start the scheduler', run: startScheduler },
  { name: 'make the tray', run: (host) => host.tray.createTray(host) },
  { name: "answer the window's requests", run: registerHandlers, vital: true },
  {
    name: 'accept requests of AI assistants',
    run: (host) => host.assistant.startAssistantControlServer(host),
  },
  { name: 'build the application menu', run: setMenuAndAboutPanel },
  { name: 'open the first window', run: openFirstWindow, vital: true },
  { name: "fill the tray's menu", run: ({ tray }) => tray.updateTrayContextMenu() },
  { name: 'look for updates', run: ({ autoUpdater }) => autoUpdater.setupAutoUpdater() },
  {
    name: 'say that an update has failed',
    run: ({ autoUpdater, argv }) => autoUpdater.explainFailedUpdate(argv),
  },
  { name: 'reconnect after sleep', run: registerPowerMonitorHandlers },
  { name: 'report this launch', run: ({ installation }) => void installation.trackLaunch() },
  {
    name: 'report daily that this installation is in use',
    run: ({ installation }) => installation.startHeartbeatTimer(),
  },
  {
    name: 'delete old temporary files',
    run: ({ files, library }) => void files.deleteOldTempFiles(library.findPhotosInUse),
  },
]

/** These steps start when Orvella is certain to quit. Nothing waits for their end. */
const quitSteps: Step[] = [
  { name: 'stop looking for updates', run: ({ autoUpdater }) => autoUpdater.stopChecking() },
  { name: 'stop the daily report', run: ({ installation }) => installation.stopHeartbeatTimer() },
  {
    name: 'mark running collection syncs as interrupted',
    run: ({ library }) => library.markActiveTvSyncsInterrupted(),
  },
  { name: 'stop the scheduler', run: ({ scheduler }) => scheduler.shutdown() },
]

/** When Orvella quits, these steps start after its windows have been closed. */
const lastSteps: Step[] = [
  { name: 'disconnect AI assistants', run: ({ assistant }) => assistant.stop() },
  { name: 'write the changes into the store', run: ({ storage }) => storage.writeChangesIntoStoreFile() },
]

/** Returns the running host, or null if this launch has ended, for example because Orvella is already running. */
export async function startOrvella(options: HostOptions): Promise<Host | null> {
  const host = createHost(options)
  try {
    if ((await runStepsInOrder(loadSteps, host)) === 'end') return null
    await host.desktop.whenReady()
    await runStepsInOrder(readySteps, host)
    return host
  } catch (error) {
    const reason = messageOf(error)
    host.desktop.showErrorBox("Orvella couldn't start", reason)
    host.desktop.exit(1)
    return null
  }
}
