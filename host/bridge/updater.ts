import { confirmRestartIfBusy } from '../desktop/quitIfConfirmed'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const updaterHandlers = (host: Host): Handlers => {
  const { autoUpdater } = host
  return {
    'updater.check': () => autoUpdater.check(),
    'updater.download': () => autoUpdater.download(),
    'updater.getStatus': () => autoUpdater.getUpdaterStateSnapshot(),
    'updater.install': async () =>
      (await confirmRestartIfBusy(host)) ? autoUpdater.install() : { ok: true, action: 'cancelled' },
    'updater.moveToApplications': () => autoUpdater.moveToApplications(),
  }
}
