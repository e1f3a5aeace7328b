import type { Host } from '../host'
import { hasUnfinishedWork, requestAppQuit } from './quitIfConfirmed'
import { bringForward, openMainOrOnboardingWindow, showMainWindow } from './applicationWindows'

/** Smoke test for releases: prints OK and exits. Runs before the single-instance check. */
export async function exitIfSmokeTest({
  configuration,
  desktop,
}: Pick<Host, 'configuration' | 'desktop'>): Promise<'end' | void> {
  if (!configuration.smokeTest) return
  await desktop.whenReady()
  console.log(`ORVELLA_SMOKE_OK ${desktop.version}`)
  desktop.exit(0)
  return 'end'
}

/**
 * Ends this launch if Orvella is already running. The stored data is opened for writing only after this check, because
 * a second copy would overwrite newer data of the first one.
 */
export async function openStorageOrExitIfRunning({
  desktop,
  argv,
  storage,
}: Pick<Host, 'argv' | 'desktop' | 'storage'>): Promise<'end' | void> {
  if (!(await desktop.requestSingleInstance(argv))) {
    desktop.exit(0)
    return 'end'
  }
  storage.openForWriting()
}

/**
 * Shows the window when the user starts Orvella again while it is running, and handles sign-in links. If the first
 * window isn't open yet, waits for it instead of opening another one.
 */
export function listenToLaunches(host: Host): void {
  const { desktop, quitting, settings, signInCallbacks, windows } = host
  desktop.on('open-url', (url) => void signInCallbacks.handleIncomingAuthCallbackUrl(url))
  desktop.on('second-instance', (argv, wasOpenedAtLogin) => {
    signInCallbacks.askAboutSignInLinkIn(argv)
    // On some Linux desktops, Orvella keeps running after a logout, and the next login starts it again.
    if (wasOpenedAtLogin && settings.current().startup.startHidden) return
    void windows.opened.then(() => showMainWindow(host))
  })
  desktop.on('launch-after-move', () => {
    // The user has moved Orvella and started it again. The copy that was already running has lost its files, so it
    // quits without the confirmation dialog, which it couldn't show.
    quitting.isQuitting = true
    desktop.quit()
  })
  desktop.on('launch-of-newer-version', () => {
    if (hasUnfinishedWork(host)) return
    quitting.isQuitting = true
    desktop.quit()
  })
  desktop.on('activate', () => {
    void windows.opened.then(() => {
      if (windows.mainWindow) bringForward(windows.mainWindow)
      else if (desktop.windows().length === 0) openMainOrOnboardingWindow(host)
    })
  })
}

/**
 * Keeps Orvella running when its windows are closed. Before Orvella quits, the user has to agree if this would stop
 * automations, or interrupt work such as sending pictures.
 */
export function registerQuitHandlers(
  host: Pick<Host, 'activeCollectionSync' | 'desktop' | 'library' | 'quitting' | 'scheduler'>,
  { whenQuitting, afterWindowsClosed }: { whenQuitting: () => void; afterWindowsClosed: () => void },
) {
  const { desktop, quitting } = host
  desktop.on('before-quit', (event) => {
    if (quitting.isQuitting) return whenQuitting()
    event.preventDefault()
    void requestAppQuit(host)
  })
  desktop.on('window-all-closed', () => {
    if (quitting.isQuitting) desktop.quit()
  })
  desktop.on('will-quit', afterWindowsClosed)
}

/** From now on, reconnects the TVs and checks the planned automations each time that the computer wakes up. */
export function registerPowerMonitorHandlers({
  desktop,
  scheduler,
  pool,
}: Pick<Host, 'desktop' | 'pool' | 'scheduler'>): void {
  desktop.on('resume', () => {
    // Closes the connections first. They were lost during sleep, but still look open, and automations that are due now
    // must not use them.
    pool.reconnectAfterSleep()
    scheduler.resumeAfterSleep()
  })
  desktop.on('unlock-screen', () => pool.connectOfflineTvsSoon())
}
