import type { Schedule } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'

export interface RunContext {
  source: 'cron' | 'one-time' | 'manual' | 'tray'
}

export type ActionExecutor = (schedule: Schedule, context: RunContext) => Promise<unknown>
export type RunMetadata = Partial<Schedule>

/** What the rest of the host asks of the scheduler. */
export interface SchedulerPort {
  initialize(
    actionExecutor: ActionExecutor,
    sessionUser: SessionUser | null,
    options: { onScheduleRunMetadataUpdated: (schedule: Schedule, patch: RunMetadata) => Promise<void> },
  ): Promise<void>
  /** The automations that the current user sees. */
  getSchedulesSyncSnapshot(): Promise<Schedule[]>
  shutdown(): Promise<void>
}

export const schedulerStandIn: SchedulerPort = {
  async initialize() {
    console.info('[Scheduler] Not built yet: no automation runs')
  },
  async getSchedulesSyncSnapshot() {
    return []
  },
  async shutdown() {},
}

/** Runs what an automation is for, one run after another. */
export const executeScheduledActionStandIn: ActionExecutor = () =>
  Promise.reject(new Error("Automations aren't available yet."))
