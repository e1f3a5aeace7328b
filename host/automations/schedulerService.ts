import { isDeepStrictEqual } from 'node:util'
import { hasRunOnce, hasRunSince } from '../../shared/automationTiming'
import type { Schedule, ScheduleRunResult } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { ErrorLogService } from '../storage/errorLogService'
import { normalizeSessionUser } from '../storage/settingsRecord'
import type { AccountRuns } from './accountRuns'
import { isCronExpression, nextTime } from './cronTimes'
import type { RotationStateService } from './rotationStateService'
import { withChanges, withIdMoved, withRunDecided, type Named } from './scheduleEdits'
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
const closedDuringRun = 'Orvella was closed during this run.'
const CLOCK_TOLERANCE_MS = 60_000
const LONGEST_RUN_MS = 15 * 60_000

export interface RunContext {
  source: 'cron' | 'one-time' | 'manual' | 'tray'
}

export type ActionExecutor = (schedule: Schedule, context: RunContext) => Promise<unknown>
/** A run that waits for its turn or is under way. */
interface Run {
  source: RunContext['source']
  /** The planned time. Null for runs that were started by hand. */
  due: number | null
  /** The user who was signed in when the run began. They may have signed out since. Undefined before the begin. */
  owner?: SessionUser | null
  startedAt?: string
  /** The planned run that follows, because its time came while this run was still under way. */
  next?: () => void
}

interface InitializeOptions {
  onScheduleRunMetadataUpdated?: (schedule: Schedule, patch: Partial<Schedule>) => void
  /** Calls `run` when the automation's TVs are free. `read` returns the automation as it is at the time of the call. */
  inTurn?: <T>(read: () => Schedule | undefined, run: () => Promise<T>) => Promise<T>
  /** Coordinates the runs of the account's automations with the user's other computers. */
  accountRuns?: Pick<AccountRuns, 'before' | 'claim' | 'follow'>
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
  private readonly runs = new Map<string, Run>()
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
    await this.endInterruptedRuns()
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
    const begun = [...this.runs].filter(([, run]) => run.startedAt)
    await Promise.all(begun.map(([id, run]) => this.noteEnd(id, run, closedDuringRun)))
  }

  /** After a crash, other computers and "Run Now" would otherwise take the interrupted runs for still under way. */
  private async endInterruptedRuns(): Promise<void> {
    const owner = this.currentSessionUser
    for (const [id, startedAt] of Object.entries(this.readState().begunRuns ?? {})) {
      const schedule = this.find(id)
      if (schedule?.lastRunAt !== startedAt || !isUnderWay(schedule)) continue
      await this.noteEnd(id, { owner, startedAt }, closedDuringRun)
    }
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
    const gone = accountSchedules(state, user).filter((one) => !isAccounts(one))
    await this.writeState(withAccountSchedules({ ...state, deviceSchedules }, user, fromAccount))
    for (const { id } of gone) if (!this.find(id)) await this.forget(id)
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
      await this.forget(id)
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
    const next = withChanges(current, { ...this.completed(id, changes), updatedAt: this.timestamp() })
    validateScheduleInput(next)
    await this.save(withSchedule(this.readState(), this.currentSessionUser, id, next))
    this.stopTask(id)
    this.startTask(next, { isFresh: true })
    this.services.log('updated', { schedule: summarizeScheduleForLog(next) })
    return next
  }

  /** Changes an automation of the account, and stores it as one of this computer. */
  async keepHere(id: string, changes: Partial<Schedule>): Promise<Schedule> {
    const current = this.find(id)
    if (!current) throw new Error(notFound)
    const updatedAt = this.timestamp()
    const next = asLocalSchedule(withChanges(current, { ...this.completed(id, changes), updatedAt }))
    validateScheduleInput(next)
    const others = withSchedule(this.readState(), this.currentSessionUser, id, null)
    await this.save({ ...others, deviceSchedules: [...others.deviceSchedules, next] })
    this.startTask(next, { isFresh: true })
    return next
  }

  /** Adds to the changes of an automation what follows from them for its next run. */
  completed(id: string, changes: Partial<Schedule>): Partial<Schedule> {
    const current = this.find(id)
    return current ? withRunDecided(current, changes, this.clock.now()) : changes
  }

  async deleteSchedule(id: string): Promise<{ ok: true }> {
    const schedule = this.find(id)
    if (!schedule) throw new Error(notFound)
    await this.save(withSchedule(this.readState(), this.currentSessionUser, id, null))
    this.stopTask(id)
    this.runs.delete(id)
    await this.forget(id)
    this.services.log('deleted', { schedule: summarizeScheduleForLog(schedule) })
    return { ok: true }
  }

  /** Deletes what is stored about an automation that no longer exists. */
  private async forget(id: string): Promise<void> {
    this.confirmedAt.delete(id)
    await this.services.rotation.clearForSchedule(id).catch(() => false)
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

  /** Updates the automations that name something that has got another id, and returns them. */
  async followId(named: Named, from: string, to: string): Promise<Schedule[]> {
    return this.changeVisible(({ action }) => {
      const moved = withIdMoved(action, named, from, to)
      return isDeepStrictEqual(moved, action) ? null : { action: moved }
    })
  }

  /**
   * Runs an automation when its TVs are free, even if it is paused. Does nothing if the automation is deleted or paused
   * before its turn. If the run fails, stores the failure and then rejects.
   */
  async runScheduleById(
    id: string,
    { source }: RunContext = { source: 'cron' },
    due: number | null = null,
  ): Promise<ScheduleRunResult> {
    const current = this.runs.get(id)
    if (current) {
      // A planned run that takes longer than its interval isn't followed by another one at once.
      if (due !== null && current.due === null) {
        current.next = () => void this.runAtItsTime(id, source, due)
      }
      return this.skip({ id }, source, 'already-running')
    }
    const asked = this.find(id)
    if (!asked) throw new Error(notFound)
    const run: Run = { source, due }
    this.runs.set(id, run)
    const { inTurn = (_read, begin) => begin() } = this.options
    try {
      return await inTurn(
        () => this.find(id),
        () => this.run(asked, run),
      )
    } finally {
      if (this.runs.get(id) === run) this.runs.delete(id)
      run.next?.()
    }
  }

  private async run(asked: Schedule, run: Run): Promise<ScheduleRunResult> {
    const { log } = this.services
    const { source, due } = run
    const { id } = asked
    const isPlanned = due !== null
    const accountRuns = asked.storageScope === 'account' ? this.options.accountRuns : undefined
    // "Run Now" also runs a paused automation, but not one that was paused while it waited for its turn.
    if (!isPlanned && asked.enabled && !this.find(id)?.enabled) {
      return this.skip(asked, source, 'no-longer-due')
    }
    await accountRuns?.before(asked, isPlanned)
    const current = this.find(id)
    if (!current) return this.skip(asked, source, 'no-longer-due')
    const now = this.clock.now()
    if (isPlanned ? isDone(current, due, now) : accountRuns && isRunning(current, now)) {
      accountRuns?.follow(id)
      return this.skip(asked, source, 'already-running')
    }
    if (isPlanned && !isDue(current, due, now)) return this.skip(asked, source, 'no-longer-due')

    run.owner = this.currentSessionUser
    run.startedAt = this.timestamp()
    const schedule = { ...current, lastRunAt: run.startedAt }
    // Lists of automations show only the result of a run, so they aren't informed yet.
    const begunRuns = Object.fromEntries(
      [...this.runs].flatMap(([other, { startedAt }]) => (startedAt ? [[other, startedAt]] : [])),
    )
    await this.store({ ...withSchedule(this.readState(), run.owner, id, schedule), begunRuns })
    if (accountRuns && !(await accountRuns.claim(schedule, isPlanned))) {
      accountRuns.follow(id)
      return this.skip(asked, source, 'already-running')
    }
    const event = { schedule: summarizeScheduleForLog(schedule), source, startedAt: run.startedAt }
    log('run-started', event)
    try {
      const result = await this.actionExecutor(schedule, { source })
      const finishedAt = await this.noteEnd(id, run, null)
      log('run-succeeded', { ...event, finishedAt, result: summarizeScheduleResult(result) })
      return { ok: true, result }
    } catch (error) {
      const lastError = messageOf(error) || 'Unknown scheduler error'
      const finishedAt = await this.noteEnd(id, run, lastError)
      log('run-failed', { ...event, finishedAt, error: lastError })
      throw error
    }
  }

  private skip(
    { id }: Pick<Schedule, 'id'>,
    source: RunContext['source'],
    reason: 'already-running' | 'no-longer-due',
  ): ScheduleRunResult {
    this.services.log('run-skipped', { schedule: { id }, source, reason })
    return { ok: false, skipped: true, reason }
  }

  /** Stores the result of a run in the automation as it is now. `lastError` is null if the run has succeeded. */
  private async noteEnd(
    id: string,
    { owner = null, startedAt }: Pick<Run, 'owner' | 'startedAt'>,
    lastError: string | null,
  ): Promise<string> {
    const finishedAt = this.timestamp()
    const state = this.readState()
    const schedule = visibleSchedules(state, owner).find((one) => one.id === id)
    if (!schedule) return finishedAt
    const outcome = {
      lastRunAt: startedAt!,
      lastRunFinishedAt: finishedAt,
      lastRunStatus: lastError === null ? 'success' : 'failed',
      lastError,
    } as const
    const isOver = schedule.enabled && hasRunOnce({ ...schedule, ...outcome }, this.clock.now())
    const patch: Partial<Schedule> = {
      ...outcome,
      ...(isOver && { enabled: false, ...(lastError === null && { completedAt: finishedAt }) }),
    }
    const next = { ...schedule, ...patch, updatedAt: finishedAt }
    await this.writeState(withSchedule(state, owner, id, next))
    if (next.storageScope === 'account') this.options.onScheduleRunMetadataUpdated?.(next, patch)
    return finishedAt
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
    if (hasRunOnce(schedule, this.clock.now())) return
    const summary = summarizeScheduleForLog(schedule)
    if (schedule.runType === 'one-time') {
      const due = Date.parse(schedule.oneTimeAt ?? '')
      if (Number.isNaN(due)) {
        log('run-skipped', { schedule: summary, source: 'one-time', reason: 'invalid-one-time-date' })
        return
      }
      if (isFresh) this.confirmedAt.set(schedule.id, this.clock.now())
      if (this.runs.get(schedule.id)?.due === due) return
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
    void this.runAtItsTime(schedule.id, source, due)
  }

  private async runAtItsTime(id: string, source: RunContext['source'], due: number): Promise<void> {
    await this.runScheduleById(id, { source }, due).catch((error: unknown) =>
      console.error(`[Scheduler] Failed to run schedule ${id}:`, error),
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
      !this.runs.has(schedule.id) &&
      !hasRunOnce(schedule, this.clock.now()) &&
      this.mayHaveRunElsewhere(schedule, Date.parse(schedule.oneTimeAt ?? ''))
    if (this.enabled().some(waitsForAccount)) this.options.onMissedAccountRun?.()
  }

  private visible(): Schedule[] {
    return visibleSchedules(this.readState(), this.currentSessionUser)
  }

  /** Sorted by date: if several one-time automations were missed, the TV must end up with the art of the latest. */
  private enabled(): Schedule[] {
    const dateOf = ({ oneTimeAt }: Schedule) => Date.parse(oneTimeAt ?? '') || 0
    return this.visible()
      .filter(({ enabled }) => enabled)
      .sort((one, other) => dateOf(one) - dateOf(other))
  }

  private find(id: string): Schedule | undefined {
    return this.visible().find((schedule) => schedule.id === id)
  }

  /**
   * Changes each visible automation for which `patchOf` returns a patch, in a single write. Returns the changed
   * automations.
   */
  private async changeVisible(
    patchOf: (schedule: Schedule) => Partial<Schedule> | null,
  ): Promise<Schedule[]> {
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
    const isWritten = await this.store(state)
    if (isWritten) this.services.onChanged?.()
    return isWritten
  }

  private store(state: SchedulerState): Promise<boolean> {
    return this.services.storage.atomicWriteAndHold(STORAGE_KEY, state, isSchedulerState)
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

/**
 * Whether an automation has run for this planned time, here or on another computer. A failed run doesn't count, because
 * the other computer may be away from the TV.
 */
const isDone = (schedule: Schedule, due: number, now: number): boolean =>
  hasRunSince(schedule, due, now) && !hasFailed(schedule)

const hasFailed = (schedule: Schedule) => schedule.lastRunStatus === 'failed' && !isUnderWay(schedule)

/** A one-time automation is switched off when it has failed on another computer, but it still has to run here. */
const isDue = (schedule: Schedule, due: number, now: number): boolean =>
  isPlannedFor(schedule, due) && (schedule.enabled || (hasRunOnce(schedule, now) && hasFailed(schedule)))

/**
 * Whether another computer runs the automation now. A run without a result counts for a limited time, because that
 * computer may have been switched off.
 */
const isRunning = (schedule: Schedule, now: number): boolean =>
  isUnderWay(schedule) && Math.abs(now - Date.parse(schedule.lastRunAt!)) < LONGEST_RUN_MS

/** Whether the last run hasn't ended, as far as this computer knows. */
export const isUnderWay = ({ lastRunAt, lastRunFinishedAt }: Schedule) =>
  (lastRunFinishedAt ?? '') < (lastRunAt ?? '')

/** False if the user has chosen another time while the automation waited for its turn. */
function isPlannedFor({ runType, oneTimeAt, cronExpression, timezone }: Schedule, due: number): boolean {
  if (runType === 'one-time') return Date.parse(oneTimeAt ?? '') === due
  return runType === 'recurring' && nextTime(cronExpression, timezone, due - 1) === due
}
