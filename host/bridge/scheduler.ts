import type { Host } from '../host'
import type { Handlers } from './registry'

export const schedulerHandlers = ({ scheduler, automations, tray }: Host): Handlers => {
  /** The tray lists the automations too. */
  const thenInTray = async <T>(change: Promise<T>): Promise<T> => {
    const answer = await change
    await tray.updateTrayContextMenu()
    return answer
  }
  return {
    'scheduler.getSchedules': () => scheduler.getSchedules(),
    'scheduler.create': (_context, schedule) => thenInTray(automations.create(schedule)),
    'scheduler.update': (_context, id, updates) => thenInTray(automations.update(id, updates)),
    'scheduler.delete': (_context, id) => thenInTray(automations.delete(id)),
    'scheduler.runNow': (_context, id) => thenInTray(scheduler.runNow(id)),
  }
}
