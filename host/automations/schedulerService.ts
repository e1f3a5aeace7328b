import { isDeepStrictEqual } from 'node:util'
import type { Schedule, ScheduleRunResult } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { ErrorLogService } from '../storage/errorLogService'
import { normalizeSessionUser } from '../storage/settingsRecord'
import { isCronExpression } from './cronTimes'
import type { RotationStateService } from './rotationStateService'
import { normalizeSchedule } from './scheduleRecord'
import { validateScheduleInput } from './scheduleRules'
import { everyMinute, isMissed, realClock, ScheduleTimers, type Clock, type Timing } from './scheduleTimers'
import { summarizeScheduleForLog, summarizeScheduleResult, type LogSchedulerEvent } from './schedulerLog'
import {
  accountSchedules,
  asAccountSchedule,
  asLocalSchedule,
  normalizeState,
  visibleSchedules,
  withAccountSchedules,
  withSchedule,
  type SchedulerState,
} from './schedulerState'

const STORAGE_KEY = 'schedulerState'
const notFound = 'Automation not found'
const missingTv = 'Target TV is no longer available'
const CLOCK_TOLERANCE_MS = 60_000

export interface RunContext {
  source: 'cron' | 'one-time' | 'manual' | 'tray'
}

export type ActionExecutor = (schedule: Schedule, context: RunContext) => Promise<unknown>
type RunMetadata = Partial<Schedule>

interface InitializeOptions {
  onScheduleRunMetadataUpdated?: (schedule: Schedule, patch: RunMetadata) => void
  /**
   * Called when a one-time automation of the account was missed, for example during a sleep. Another computer of the
   * user may have run it, so the account's list must be read before it runs here. The call is repeated each minute
   * until the list was read.
   */
  onMissedAccountRun?: () => void
}

interface Services {
  storage: AtomicStorageService
  errorLog: Pick<ErrorLogService, 'captureError'>
  rotation: Pick<RotationStateService, 'clearForSchedule'>
  log: LogSchedulerEvent
  /** Called after each change to the automations. The result of a run is such a change too. */
  onChanged?: () => void
  clock?: Clock
}

/**
 * Stores the automations, and runs each at its time or on request. No method awaits anything between reading the state
 * and writing it, so two changes can't overwrite each other.
 */
export class SchedulerService {
  private readonly timers: ScheduleTimers
  private readonly runningScheduleIds = new Set<string>()
  private readonly clock: Clock
  private actionExecutor: ActionExecutor = () => Promise.reject(new Error('Automations have not started yet'))
  private currentSessionUser: SessionUser | null = null
  private options: InitializeOptions = {}
  private stopChecks = () => {}
  private read: { stored: unknown; state: SchedulerState } | null = null
  /**
   * For each automation's id, the time at which the account or the user last confirmed that the automation still has to
   * run.
   */
  private readonly confirmedAt = new Map<string, number>()

  constructor(private readonly services: Services) {
    this.clock = services.clock ?? realClock
    this.timers = new ScheduleTimers(this.clock, (schedule, kind, due) => this.fire(schedule, kind, due))
  }

  async initialize(
    executor: ActionExecutor,
    sessionUser: SessionUser | null = null,
    options: InitializeOptions = {},
  ): Promise<void> {
    this.actionExecutor = executor
    this.currentSessionUser = normalizeSessionUser(sessionUser)
    this.options = options
    const state = this.readState()
    const stored = this.services.storage.view(STORAGE_KEY)
    // Stores the state of an earlier version in the current form. Later starts have nothing to write.
    if (stored && !isDeepStrictEqual(stored, state)) await this.writeState(state)
    this.services.log('initialized', {
      sessionUserId: this.currentSessionUser?.id ?? null,
      enabledScheduleCount: this.enabled().length,
      totalScheduleCount: this.visible().length,
      totalUserCount: Object.keys(state.users).length,
    })
    this.enabled().forEach((schedule) => this.startTask(schedule))
    this.stopChecks = everyMinute(this.clock, (clockSetBy) => this.checkEachMinute(clockSetBy))
  }

  async shutdown(): Promise<void> {
    this.stopChecks()
    this.services.log('shutdown', { activeTaskCount: this.timers.ids.length })
    this.timers.ids.forEach((id) => this.stopTask(id))
  }

  getSessionUser(): SessionUser | null {
    return this.currentSessionUser
  }

  async setSessionUser(user: SessionUser | null = null): Promise<void> {
    const before = this.currentSessionUser
    const next = normalizeSessionUser(user)
    this.currentSessionUser = next
    this.restartCurrentUserSchedules()
    const enabledScheduleCount = this.enabled().length
    if (!next) this.services.log('session-user-cleared', { enabledScheduleCount })
    else if (next.id !== before?.id || next.email !== before?.email) {
      this.services.log('session-user-set', { sessionUserId: next.id, enabledScheduleCount })
    }
  }

  /** Call this after the computer slept or its clock was set, because timers may have stopped meanwhile. */
  resume(): void {
    this.timers.restartAll()
  }

  async getSchedules(): Promise<Schedule[]> {
    return this.visible().sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  }

  async getSchedulesSyncSnapshot(): Promise<Schedule[]> {
    return this.visible()
  }

  async getScheduleById(id: string): Promise<Schedule | null> {
    return this.find(id) ?? null
  }

  async getSyncableSchedulesSnapshot(): Promise<Schedule[]> {
    return accountSchedules(this.readState(), this.currentSessionUser)
  }

  /** The ids of a user's automations on the account. The user needn't be signed in now. */
  accountScheduleIds(userId: string): string[] {
    return (this.readState().users[userId]?.schedules ?? []).map(({ id }) => id)
  }

  /**
   * Replaces the user's automations by the account's list. In the same write, those in `nowLocal` become automations of
   * this computer. If this computer and the account have an automation with the same id, the account's one is kept.
   */
  async replaceCurrentUserAccountSchedules(
    schedules: readonly unknown[],
    nowLocal: readonly Schedule[] = [],
  ): Promise<Schedule[]> {
    const user = this.requireSessionUser()
    const fromAccount = (Array.isArray(schedules) ? schedules : [])
      .filter(isObject)
      .map((one) => asAccountSchedule(one, user))
    const isAccounts = ({ id }: Schedule) => fromAccount.some((other) => other.id === id)
    const state = this.readState()
    const deviceSchedules = [...state.deviceSchedules, ...nowLocal.map(asLocalSchedule)].filter(
      (one) => !isAccounts(one),
    )
    await this.writeState(withAccountSchedules({ ...state, deviceSchedules }, user, fromAccount))
    this.restartCurrentUserSchedules(() => true)
    return this.visible()
  }

  async upsertMirroredSchedule(automation: unknown): Promise<Schedule> {
    const user = this.requireSessionUser()
    const schedule = asAccountSchedule(automation, user)
    const state = this.readState()
    const list = accountSchedules(state, user)
    const isKnown = list.some(({ id }) => id === schedule.id)
    const next = isKnown ? list.map((one) => (one.id === schedule.id ? schedule : one)) : [...list, schedule]
    await this.save(withAccountSchedules(state, user, next))
    this.restartCurrentUserSchedules(({ id }) => id === schedule.id)
    return schedule
  }

  async deleteMirroredSchedule(id: string): Promise<{ ok: true }> {
    const user = this.requireSessionUser()
    const state = this.readState()
    if (state.users[user.id]) {
      const rest = accountSchedules(state, user).filter((one) => one.id !== id)
      await this.save(withAccountSchedules(state, user, rest))
      this.restartCurrentUserSchedules()
    }
    return { ok: true }
  }

  async createSchedule(record: Partial<Schedule>): Promise<Schedule> {
    const user = record.storageScope === 'account' ? this.currentSessionUser : null
    const now = this.timestamp()
    const schedule = normalizeSchedule({
      ...record,
      ownerUserId: user?.id ?? null,
      ownerEmail: user?.email ?? null,
      storageScope: user ? 'account' : 'local',
      createdAt: now,
      updatedAt: now,
      lastRunAt: null,
      lastRunStatus: null,
      lastError: null,
      lastRunFinishedAt: null,
      completedAt: null,
    })
    validateScheduleInput(schedule)
    const state = this.readState()
    await this.save(
      user
        ? withAccountSchedules(state, user, [...accountSchedules(state, user), schedule])
        : { ...state, deviceSchedules: [...state.deviceSchedules, schedule] },
    )
    this.startTask(schedule, { isFresh: true })
    this.services.log('created', { schedule: summarizeScheduleForLog(schedule) })
    return schedule
  }

  async updateSchedule(id: string, changes: Partial<Schedule> = {}): Promise<Schedule> {
    const current = this.find(id)
    if (!current) throw new Error(notFound)
    const next = normalizeSchedule({
      ...current,
      ...changes,
      action: {
        ...current.action,
        ...changes.action,
        params: { ...current.action.params, ...changes.action?.params },
      },
      id,
      ownerUserId: current.ownerUserId,
      ownerEmail: current.ownerEmail,
      storageScope: current.storageScope,
      createdAt: current.createdAt,
      updatedAt: this.timestamp(),
    })
    const isAnew =
      next.oneTimeAt !== current.oneTimeAt ||
      next.enabled !== current.enabled ||
      Boolean(current.completedAt && next.enabled)
    if (next.runType !== 'one-time' || isAnew) next.completedAt = null
    validateScheduleInput(next)
    await this.save(withSchedule(this.readState(), this.currentSessionUser, id, next))
    this.stopTask(id)
    this.startTask(next, { isFresh: true })
    this.services.log('updated', { schedule: summarizeScheduleForLog(next) })
    return next
  }

  async deleteSchedule(id: string): Promise<{ ok: true }> {
    const schedule = this.find(id)
    if (!schedule) throw new Error(notFound)
    await this.save(withSchedule(this.readState(), this.currentSessionUser, id, null))
    this.stopTask(id)
    this.runningScheduleIds.delete(id)
    await this.services.rotation.clearForSchedule(id).catch(() => false)
    this.services.log('deleted', { schedule: summarizeScheduleForLog(schedule) })
    return { ok: true }
  }

  runNow(id: string): Promise<ScheduleRunResult> {
    return this.runScheduleById(id, { source: 'manual' })
  }

  /** Switches off the automations whose TV isn't saved any more, and returns them. */
  async disableSchedulesWithMissingTargetTv(deviceKeys: readonly unknown[] = []): Promise<Schedule[]> {
    const allowed = new Set(deviceKeys.flatMap((key) => (typeof key === 'string' && key.trim()) || []))
    const changed = await this.changeVisible((schedule) =>
      schedule.enabled &&
      schedule.targetType === 'specific-tv' &&
      schedule.targetDeviceKey &&
      !allowed.has(schedule.targetDeviceKey)
        ? { enabled: false, lastError: missingTv }
        : null,
    )
    for (const schedule of changed) {
      this.stopTask(schedule.id)
      const summary = summarizeScheduleForLog(schedule)
      this.services.log('auto-disabled', { schedule: summary, reason: 'target-tv-removed' })
    }
    return changed
  }

  /** Updates the automations of a saved TV whose key has changed, and returns them. */
  async followTv(from: TvKey, to: TvKey): Promise<Schedule[]> {
    return this.changeVisible(({ targetDeviceKey }) =>
      targetDeviceKey === from ? { targetDeviceKey: to } : null,
    )
  }

  /** Runs an automation, even if it is paused. If the run fails, stores the failure and then rejects. */
  async runScheduleById(id: string, { source }: RunContext = { source: 'cron' }): Promise<ScheduleRunResult> {
    const { log } = this.services
    if (this.runningScheduleIds.has(id)) {
      log('run-skipped', { schedule: { id }, source, reason: 'already-running' })
      return { ok: false, skipped: true, reason: 'already-running' }
    }
    const schedule = this.find(id)
    if (!schedule) throw new Error(notFound)
    this.runningScheduleIds.add(id)
    const startedAt = this.timestamp()
    const event = { schedule: summarizeScheduleForLog(schedule), source, startedAt }
    // "Run Now" doesn't replace the scheduled run of a one-time automation.
    const isLast = schedule.runType === 'one-time' && source === 'one-time'
    log('run-started', event)
    try {
      const result = await this.actionExecutor(schedule, { source })
      const finishedAt = this.timestamp()
      await this.setScheduleRunMetadata(id, {
        lastRunAt: startedAt,
        lastRunFinishedAt: finishedAt,
        lastRunStatus: 'success',
        lastError: null,
        ...(isLast && { enabled: false, completedAt: finishedAt }),
      })
      log('run-succeeded', { ...event, finishedAt, result: summarizeScheduleResult(result) })
      return { ok: true, result }
    } catch (error) {
      const finishedAt = this.timestamp()
      const lastError = messageOf(error) || 'Unknown scheduler error'
      await this.setScheduleRunMetadata(id, {
        lastRunAt: startedAt,
        lastRunFinishedAt: finishedAt,
        lastRunStatus: 'failed',
        lastError,
        ...(isLast && { enabled: false }),
      })
      log('run-failed', { ...event, finishedAt, error: lastError })
      throw error
    } finally {
      this.runningScheduleIds.delete(id)
    }
  }

  private async setScheduleRunMetadata(id: string, patch: RunMetadata): Promise<void> {
    const schedule = this.find(id)
    if (!schedule) return
    const next = { ...schedule, ...patch, updatedAt: this.timestamp() }
    await this.writeState(withSchedule(this.readState(), this.currentSessionUser, id, next))
    if (next.storageScope === 'account') this.options.onScheduleRunMetadataUpdated?.(next, patch)
  }

  /** `isFresh` returns true for an automation if the account has just confirmed that it still has to run. */
  private restartCurrentUserSchedules(isFresh: (schedule: Schedule) => boolean = () => false): void {
    const timings = new Map(this.timers.ids.map((id) => [id, this.timers.timingOf(id)]))
    this.timers.ids.forEach((id) => this.stopTask(id))
    for (const schedule of this.enabled()) {
      this.startTask(schedule, { earlier: timings.get(schedule.id), isFresh: isFresh(schedule) })
    }
  }

  private startTask(
    schedule: Schedule,
    { earlier, isFresh }: { earlier?: Timing; isFresh?: boolean } = {},
  ): void {
    const { log, errorLog } = this.services
    this.stopTask(schedule.id)
    if (!schedule.enabled || !schedule.scheduled || schedule.runType === 'manual') return
    const summary = summarizeScheduleForLog(schedule)
    if (schedule.runType === 'one-time') {
      const due = Date.parse(schedule.oneTimeAt ?? '')
      if (Number.isNaN(due)) {
        log('run-skipped', { schedule: summary, source: 'one-time', reason: 'invalid-one-time-date' })
        return
      }
      if (isFresh) this.confirmedAt.set(schedule.id, this.clock.now())
      if (this.mayHaveRunElsewhere(schedule, due)) return this.options.onMissedAccountRun?.()
    } else if (!isCronExpression(schedule.cronExpression)) {
      log('registration-skipped', { schedule: summary, reason: 'invalid-cron-expression' })
      return
    }
    try {
      this.timers.arm(schedule, earlier)
    } catch (error) {
      const reason = 'scheduler-registration-failed'
      log('registration-skipped', { schedule: summary, reason, error: messageOf(error) })
      errorLog.captureError(error, { scope: 'scheduler-registration', schedule: summary })
      return
    }
    log('registered', { schedule: summary })
  }

  private stopTask(id: string): void {
    if (this.timers.disarm(id)) this.services.log('unregistered', { schedule: { id } })
  }

  private fire(schedule: Schedule, kind: Timing['kind'], due: number): void {
    const source = kind === 'one-time' ? 'one-time' : 'cron'
    if (kind === 'one-time' && this.mayHaveRunElsewhere(schedule, due))
      return this.options.onMissedAccountRun?.()
    this.services.log(`${source}-fired`, { schedule: summarizeScheduleForLog(schedule), source })
    this.runScheduleById(schedule.id, { source }).catch((error: unknown) =>
      console.error(`[Scheduler] Failed to run schedule ${schedule.id}:`, error),
    )
  }

  /** Whether an automation was missed here, but may have run on another of the user's computers. */
  private mayHaveRunElsewhere({ id, storageScope }: Schedule, due: number): boolean {
    return (
      storageScope === 'account' && isMissed(due, this.clock.now()) && (this.confirmedAt.get(id) ?? 0) < due
    )
  }

  private checkEachMinute(clockSetBy: number): void {
    if (Math.abs(clockSetBy) > CLOCK_TOLERANCE_MS) this.timers.restartAll({ isSetBack: clockSetBy < 0 })
    const waitsForAccount = (schedule: Schedule) =>
      schedule.runType === 'one-time' &&
      !this.timers.has(schedule.id) &&
      !this.runningScheduleIds.has(schedule.id) &&
      this.mayHaveRunElsewhere(schedule, Date.parse(schedule.oneTimeAt ?? ''))
    if (this.enabled().some(waitsForAccount)) this.options.onMissedAccountRun?.()
  }

  private visible(): Schedule[] {
    return visibleSchedules(this.readState(), this.currentSessionUser)
  }

  private enabled(): Schedule[] {
    return this.visible().filter(({ enabled }) => enabled)
  }

  private find(id: string): Schedule | undefined {
    return this.visible().find((schedule) => schedule.id === id)
  }

  /**
   * Changes each visible automation for which `patchOf` returns a patch, in a single write. Returns the changed
   * automations.
   */
  private async changeVisible(patchOf: (schedule: Schedule) => RunMetadata | null): Promise<Schedule[]> {
    const changed = this.visible().flatMap((schedule) => {
      const patch = patchOf(schedule)
      return patch ? [{ ...schedule, ...patch, updatedAt: this.timestamp() }] : []
    })
    if (changed.length === 0) return []
    const user = this.currentSessionUser
    await this.writeState(
      changed.reduce((state, next) => withSchedule(state, user, next.id, next), this.readState()),
    )
    return changed
  }

  private requireSessionUser(): SessionUser {
    if (!this.currentSessionUser) throw new Error('Sign in to use automations')
    return this.currentSessionUser
  }

  /** Don't change the result in place: later calls return the same objects. */
  private readState(): SchedulerState {
    const stored = this.services.storage.view(STORAGE_KEY)
    if (this.read?.stored !== stored) this.read = { stored, state: normalizeState(stored) }
    return this.read!.state
  }

  /** Returns false if the state couldn't be written. */
  private async writeState(state: SchedulerState): Promise<boolean> {
    const isWritten = await this.services.storage.atomicWriteAndHold(STORAGE_KEY, state, isSchedulerState)
    if (isWritten) this.services.onChanged?.()
    return isWritten
  }

  /** For changes that a person makes. Throws if the state couldn't be written, so that the person gets to know. */
  private async save(state: SchedulerState): Promise<void> {
    if (!(await this.writeState(state))) throw new Error("Orvella couldn't save your automations. Try again.")
  }

  private timestamp(): string {
    return new Date(this.clock.now()).toISOString()
  }
}

const isSchedulerState = (value: unknown) =>
  isObject(value) && isObject(value.users) && Array.isArray(value.deviceSchedules)
