import { withCurrentNames } from '../automations/records/currentNames'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const schedulerHandlers = (host: Host): Handlers => {
  const { scheduler, automations } = host
  return {
    'scheduler.getSchedules': async () => withCurrentNames(host, await scheduler.getAutomationsNewestFirst()),
    'scheduler.create': (_context, automation) => automations.create(automation),
    'scheduler.update': (_context, id, updates) => automations.update(id, updates),
    'scheduler.delete': (_context, id) => automations.delete(id),
    'scheduler.runNow': (_context, id) => scheduler.runNow(id),
  }
}
