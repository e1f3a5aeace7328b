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
      // The page shows most results in its window. While the window is closed, the host has to show them.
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

/** Shows a result while the window is closed. The page itself opens a box for "idle" (no update) and "available". */
function showOutcome(host: Host, { status, error }: UpdaterState): void {
  if (status === 'error') showFailure(host.desktop, error)
  else if (status === 'unsupported') showFailure(host.desktop, 'This copy does not update itself.')
  // For the other states, the window is opened, because it shows the progress of an update.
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
