import type { Host } from '../host'
import type { Handlers } from './registry'

export const schedulerHandlers = ({ scheduler }: Host): Handlers => ({
  'scheduler.getSchedules': () => scheduler.getSchedulesSyncSnapshot(),
})
