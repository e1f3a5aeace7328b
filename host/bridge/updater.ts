import type { Desktop } from '../../platform/desktop'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const updaterHandlers = ({ autoUpdater, desktop }: Host): Handlers => ({
  'updater.check': async ({ page }) => {
    // A page tells of failures in its own window. While that is closed, nobody would see them.
    const isUnseen = page?.window.visible === false
    try {
      const state = await autoUpdater.check()
      if (isUnseen && state.status === 'error') showFailure(desktop, state.error)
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
})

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
