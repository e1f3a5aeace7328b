import { extractAuthCallbackUrlFromArgv } from '../account/signInLinks'
import type { Host } from '../host'
import { requestAppQuit } from './quit'
import { bringForward, openWindow, showMainWindow } from './windows'

/** For the makers' release check: the application starts at all. It may run beside an open copy. */
export async function answerSmokeTest({ configuration, desktop }: Host): Promise<'end' | void> {
  if (!configuration.smokeTest) return
  await desktop.whenReady()
  console.log(`ORVELLA_SMOKE_OK ${desktop.version}`)
  desktop.exit(0)
  return 'end'
}

/** The store is opened only now: a second launch would write an older state over the running copy's. */
export async function beTheOnlyCopy({ desktop, argv, storage }: Host): Promise<'end' | void> {
  if (!(await desktop.requestSingleInstance(argv))) {
    desktop.exit(0)
    return 'end'
  }
  storage.open()
}

/** Whatever comes during the start waits for its window, or there would be two. */
export function listenToLaunches(host: Host): void {
  const { desktop, signInCallbacks, windows, tray } = host
  desktop.on('open-url', (url) => void signInCallbacks.handleIncomingAuthCallbackUrl(url))
  desktop.on('second-instance', (argv) => {
    const url = extractAuthCallbackUrlFromArgv(argv)
    if (url) signInCallbacks.handleIncomingAuthCallbackUrl(url)
    void windows.opened.then(() => {
      // Without a tray this is the only way back to a window.
      if (windows.getActiveWindow() || !tray.exists) showMainWindow(host)
    })
  })
  desktop.on('activate', () => {
    void windows.opened.then(() => {
      if (windows.mainWindow) bringForward(windows.mainWindow)
      else if (desktop.windows().length === 0) openWindow(host)
    })
  })
}

/** Orvella lives on without a window. It ends when the user quits and has agreed to what that stops. */
export function listenToQuitting(host: Host, { stop, stopLast }: { stop: () => void; stopLast: () => void }) {
  const { desktop, quitting } = host
  desktop.on('before-quit', (event) => {
    if (quitting.isQuitting) return stop()
    event.hold()
    void requestAppQuit(host)
  })
  desktop.on('window-all-closed', () => {
    if (quitting.isQuitting && !quitting.isTransitioningWindows) desktop.quit()
  })
  desktop.on('will-quit', stopLast)
}

export function registerPowerMonitorHandlers({ desktop, scheduler, windowServices }: Host): void {
  desktop.on('resume', () => {
    // What is due now must not go into a connection that died in the sleep.
    windowServices.pool?.resetForWake()
    scheduler.resume()
  })
  desktop.on('unlock-screen', () => windowServices.pool?.retryAfterWake())
}
