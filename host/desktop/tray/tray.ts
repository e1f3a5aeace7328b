import type { DesktopTray, MenuItem } from '../../../platform/desktop'
import type { SavedTv } from '../../../shared/bridge/settings'
import type { Host } from '../../host'
import { withCurrentNames } from '../../automations/records/currentNames'
import { requestAppQuit } from '../quitIfConfirmed'
import { isStoreBuild } from '../storeBuild'
import { showMainWindow } from '../applicationWindows'
import { findOrDrawTrayIcon } from './trayIcon'
import { trayMenu, type TrayCommands, type TraySnapshot } from './trayMenu'
import { runAutomationFromTray } from './runAutomationFromTray'
import { getPrimaryTvTrayState, type PrimaryTvTrayState } from './trayTexts'
import { enableArtModeOnPrimaryTv, togglePrimaryTvPower } from './tvActions'

/**
 * The longest time to wait for the user's answer when the page asks whether to download an update. The page isn't
 * unloaded while Orvella waits.
 */
const ANSWER_MS = 24 * 60 * 60_000

/** The icon in the system's tray. Its menu can open the window again after the user has closed it. */
export class Tray {
  private icon: DesktopTray | null = null

  async createTray(host: Host): Promise<void> {
    if (this.icon) return
    const { desktop } = host
    this.icon = await desktop.createTray(findOrDrawTrayIcon(desktop), 'Orvella')
    this.icon.setMenu(() => buildMenu(host))
  }

  /** Must be called after each change to data that the menu shows. */
  async updateTrayContextMenu(): Promise<void> {
    this.icon?.refreshMenu()
  }
}

const buildMenu = async (host: Host): Promise<MenuItem[]> =>
  trayMenu(await takeSnapshot(host), commandsOf(host))

async function takeSnapshot(
  host: Pick<Host, 'desktop' | 'library' | 'scenes' | 'scheduler' | 'settings' | 'tvConnections'>,
): Promise<TraySnapshot> {
  const { desktop, scheduler, settings, tvConnections } = host
  const isConnected = (tv: SavedTv) => tvConnections.isConnected(tv)
  return {
    automations: await scheduler
      .getAutomations()
      .then((automations) => withCurrentNames(host, automations))
      .catch(logErrorAndReturn('Failed to read schedules for tray menu:', [])),
    isSignedIn: scheduler.getSessionUser() !== null,
    savedTvs: await settings
      .getSettings()
      .then(
        ({ tv }) => tv.selectedTVs,
        logErrorAndReturn('Failed to read TV preferences for tray menu:', []),
      ),
    primaryTv: await settings
      .getPrimaryTv()
      .then(
        (tv) => getPrimaryTvTrayState(tv, isConnected),
        logErrorAndReturn('Failed to resolve primary TV state for tray menu:', unavailable),
      ),
    isConnected,
    isStoreBuild: isStoreBuild(desktop),
  }
}

const unavailable: PrimaryTvTrayState = {
  hasPrimaryTv: false,
  tv: null,
  isConnected: false,
  statusLabel: 'Primary TV unavailable',
}

/**
 * Returns an error handler for data that can't be read. It logs the error and returns `value`, so that the menu still
 * opens.
 */
const logErrorAndReturn =
  <T>(problem: string, value: T) =>
  (error: unknown): T => {
    console.error(problem, error)
    return value
  }

const commandsOf = (host: Host): TrayCommands => ({
  runNow: (automation) => void runAutomationFromTray(host, automation),
  enableArtMode: () => void enableArtModeOnPrimaryTv(host),
  togglePower: () => void togglePrimaryTvPower(host),
  open: () => showMainWindow(host),
  checkForUpdates: () => {
    // An open window shows the result itself, so it must not be minimised or behind another one.
    if (host.windows.mainWindow?.visible) showMainWindow(host)
    // An event wouldn't reach the page of a closed window. A request loads the page first.
    host.mainWindowRequests
      .ask('checkForUpdates', {}, { timeoutMs: ANSWER_MS })
      .catch((error: unknown) => console.warn('[Tray] The check for updates has no result:', error))
  },
  quit: () => void requestAppQuit(host),
})
