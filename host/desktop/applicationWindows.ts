import type { DesktopWindow, WindowOptions } from '../../platform/desktop'
import type { Host } from '../host'
import { isOnboardingDone, markOnboardingDone, markOnboardingNotDone } from './onboardingFlag'
import { wasOpenedAtLogin } from './wasOpenedAtLogin'

const everyWindow = {
  page: '/',
  title: 'Orvella',
  backgroundColor: '#1a1f28',
} satisfies Partial<WindowOptions>

function createOnboardingWindow(host: Pick<Host, 'configuration' | 'desktop' | 'windows'>): DesktopWindow {
  const window = host.desktop.createWindow({
    ...everyWindow,
    width: 520,
    height: 480,
    resizable: false,
    maximizable: false,
    show: true,
    windowButtons: { x: 22, y: 22 },
    openDevTools: host.configuration.developmentMode,
  })
  host.windows.onboardingWindow = window
  window.on('closed', () => {
    if (host.windows.onboardingWindow === window) host.windows.onboardingWindow = null
  })
  return window
}

/** Opens the main window, and makes Orvella connect to the saved TVs. */
export function createMainWindow(host: Host, { startHidden = false } = {}): DesktopWindow {
  const window = host.desktop.createWindow({
    ...everyWindow,
    width: 1400,
    height: 900,
    minWidth: 1000,
    minHeight: 600,
    resizable: true,
    maximizable: true,
    show: !startHidden,
    windowButtons: { x: 22, y: 26 },
    openDevTools: host.configuration.developmentMode && !startHidden,
  })
  host.windows.mainWindow = window
  if (startHidden) host.pageUnloader.unloadAfterAnHour()
  // The saved TVs are connected only when the main window exists. They may ask for permission, and the onboarding
  // window doesn't show which TV asks.
  host.settings.callWithTvsNowAndAfterEachSave(host.pool.setSavedTvs)

  window.on('maximize', () => host.pushes.toWindow(window, 'window.onMaximize'))
  window.on('unmaximize', () => host.pushes.toWindow(window, 'window.onUnmaximize'))
  window.on('load-finished', () => host.startupTvChoice.chooseSoonAfterPageLoad())
  window.on('close', (event) => {
    if (host.quitting.isQuitting) return
    event.preventDefault()
    window.hide()
    host.pageUnloader.unloadAfterAnHour()
  })
  window.on('closed', () => {
    if (host.windows.mainWindow === window) host.windows.mainWindow = null
  })
  return window
}

/**
 * Opens the main window, or the onboarding window if onboarding isn't finished. Only the main window can start hidden.
 * Development mode skips onboarding.
 */
export function openMainOrOnboardingWindow(host: Host, options?: { startHidden: boolean }): DesktopWindow {
  const onboarded = host.configuration.developmentMode || isOnboardingDone(host.desktop.paths)
  return onboarded ? createMainWindow(host, options) : createOnboardingWindow(host)
}

export async function openFirstWindow(host: Host): Promise<void> {
  const { startHidden } = (await host.settings.getSettings()).startup
  const window = openMainOrOnboardingWindow(host, { startHidden: startHidden && wasOpenedAtLogin(host) })
  host.windows.wasOpenedAsHidden = !window.visible
  host.windows.noteOpened()
}

/** Brings the open window to the front, or opens one. Until onboarding is done, this is the onboarding window. */
export function showMainWindow(host: Host): void {
  const window = host.windows.mainOrOnboardingWindow()
  if (window) bringForward(window)
  else openMainOrOnboardingWindow(host)
}

export function bringForward(window: DesktopWindow): void {
  if (window.minimized) window.restore()
  window.show()
  window.focus()
}

/**
 * Stores that onboarding is done, and opens the main window. If onboarding ran inside an open main window, that window
 * is only reloaded.
 */
export function finishOnboarding(host: Host): void {
  try {
    markOnboardingDone(host.desktop.paths)
  } catch (error) {
    console.error('[Onboarding] Could not note that it is done; the next start will show it again:', error)
  }
  const { mainWindow, onboardingWindow } = host.windows
  if (mainWindow) return mainWindow.reload()

  onboardingWindow?.close()
  createMainWindow(host)
}

export function showOnboardingAtNextStart({ desktop }: Pick<Host, 'desktop'>): void {
  try {
    markOnboardingNotDone(desktop.paths)
  } catch (error) {
    console.error('[Onboarding] Could not reset it:', error)
  }
}
