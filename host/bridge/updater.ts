import type { Host } from '../host'
import type { Handlers } from './registry'

export const updaterHandlers = ({ autoUpdater }: Host): Handlers => ({
  'updater.check': () => autoUpdater.check(),
  'updater.download': () => autoUpdater.download(),
  'updater.getStatus': () => autoUpdater.getUpdaterStateSnapshot(),
  'updater.install': () => autoUpdater.install(),
  'updater.moveToApplications': () => autoUpdater.moveToApplications(),
})
