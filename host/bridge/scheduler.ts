import { withCurrentSceneNames } from '../automations/currentSceneNames'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const schedulerHandlers = ({ scheduler, automations, scenes }: Host): Handlers => ({
  'scheduler.getSchedules': async () =>
    withCurrentSceneNames({ scenes }, await scheduler.getAutomationsNewestFirst()),
  'scheduler.create': (_context, automation) => automations.create(automation),
  'scheduler.update': (_context, id, updates) => automations.update(id, updates),
  'scheduler.delete': (_context, id) => automations.delete(id),
  'scheduler.runNow': (_context, id) => scheduler.runNow(id),
})
