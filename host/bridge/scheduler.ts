import { withCurrentNames } from '../automations/records/currentNames'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const schedulerHandlers = (host: Host): Handlers => {
  const { scheduler, automations } = host
  return {
    'scheduler.getSchedules': async () => withCurrentNames(host, await scheduler.getAutomationsNewestFirst()),
    'scheduler.create': (_context, automation) => automations.createAndTellAccount(automation),
    'scheduler.update': (_context, id, updates) => automations.updateAndTellAccount(id, updates),
    'scheduler.delete': (_context, id) => automations.deleteAndTellAccount(id),
    'scheduler.runNow': (_context, id) => scheduler.runNow(id),
  }
}
