import type { Desktop } from '../../platform/desktop'
import type { UpdaterState } from '../../shared/bridge/application'
import { getDialogIcon } from '../desktop/dialogIcon'
import { confirmRestart } from '../desktop/quit'
import { showMainWindow } from '../desktop/applicationWindows'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const updaterHandlers = (host: Host): Handlers => {
  const { autoUpdater, desktop } = host
  return {
    'updater.check': async ({ page }) => {
      // True if the page's window is closed. The host then reports errors in a message box, and opens the window if an
      // update is in progress.
      const isUnseen = page?.window.visible === false
      try {
        const state = await autoUpdater.check()
        if (isUnseen) showOutcome(host, state)
        return state
      } catch (error) {
        if (isUnseen) showFailure(desktop, (error as Error).message)
        throw error
      }
    },
    'updater.download': () => autoUpdater.download(),
    'updater.getStatus': () => autoUpdater.getUpdaterStateSnapshot(),
    'updater.install': async () =>
      (await confirmRestart(host)) ? autoUpdater.install() : { ok: true, action: 'cancelled' },
    'updater.moveToApplications': () => autoUpdater.moveToApplications(),
  }
}

/**
 * Shows the result of an update check while the window is closed. Does nothing for "idle" (no update) and "available":
 * for these, the page opens a message box, which appears even if the window is closed.
 */
function showOutcome(host: Host, { status, error }: UpdaterState): void {
  if (status === 'error') showFailure(host.desktop, error)
  else if (status === 'unsupported') showFailure(host.desktop, 'This copy does not update itself.')
  // The other states belong to an update that has already begun. The window is opened, because it shows the progress of
  // the update.
  else if (status !== 'idle' && status !== 'available') showMainWindow(host)
}

function showFailure(desktop: Desktop, reason: string | null): void {
  void desktop.showMessageBox({
    type: 'error',
    title: 'Check for Updates',
    message: 'Orvella could not check for updates',
    detail: reason ?? undefined,
    buttons: ['OK'],
    icon: getDialogIcon(desktop),
  })
}
