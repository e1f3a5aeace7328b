import type { Desktop } from '../../platform/desktop'
import type { UpdaterState } from '../../shared/bridge/application'
import { getDialogIcon } from '../desktop/dialogIcon'
import { showMainWindow } from '../desktop/windows'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const updaterHandlers = (host: Host): Handlers => {
  const { autoUpdater, desktop } = host
  return {
    'updater.check': async ({ page }) => {
      // A page tells of most outcomes in its own window. While that is closed, nobody would see them.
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
    'updater.install': () => autoUpdater.install(),
    'updater.moveToApplications': () => autoUpdater.moveToApplications(),
  }
}

/** Without what the page tells in a box of its own: that there is an update, or none. */
function showOutcome(host: Host, { status, error }: UpdaterState): void {
  if (status === 'error') showFailure(host.desktop, error)
  else if (status === 'unsupported') showFailure(host.desktop, 'This copy does not update itself.')
  // The window shows how far an update is.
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
