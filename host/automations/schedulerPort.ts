import type { Schedule, ScheduleRunResult } from '../../shared/bridge/automations'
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
  /** Whose automations are armed beside this computer's own. */
  setSessionUser(user: SessionUser | null): Promise<void>
  getSessionUser(): SessionUser | null
  /** The automations that the current user sees. */
  getSchedulesSyncSnapshot(): Promise<Schedule[]>
  /** Those of them that belong to the user's account. */
  getSyncableSchedulesSnapshot(): Promise<Schedule[]>
  /**
   * Takes the account's list for the user's. `ownFromNow` stay on this computer as its own, in the same write.
   * An id that the account has is the account's, also when this computer had kept it as its own.
   */
  replaceCurrentUserAccountSchedules(schedules: Schedule[], ownFromNow?: Schedule[]): Promise<Schedule[]>
  /** Answers the automations that it had to switch off. */
  disableSchedulesWithMissingTargetTv(deviceKeys: string[]): Promise<Schedule[]>
  /** Runs one now. Rejects when it fails, once its record says so. */
  runScheduleById(id: string, context: RunContext): Promise<ScheduleRunResult>
  shutdown(): Promise<void>
}

let sessionUser: SessionUser | null = null

export const schedulerStandIn: SchedulerPort = {
  async initialize(_executor, user) {
    sessionUser = user
    console.info('[Scheduler] Not built yet: no automation runs')
  },
  async setSessionUser(user) {
    sessionUser = user
  },
  getSessionUser: () => sessionUser,
  async getSchedulesSyncSnapshot() {
    return []
  },
  async getSyncableSchedulesSnapshot() {
    return []
  },
  async replaceCurrentUserAccountSchedules() {
    return []
  },
  async disableSchedulesWithMissingTargetTv() {
    return []
  },
  async runScheduleById() {
    throw new Error('Automation not found')
  },
  async shutdown() {},
}

/** Runs what an automation is for, one run after another. */
export const executeScheduledActionStandIn: ActionExecutor = () =>
  Promise.reject(new Error("Automations aren't available yet."))
