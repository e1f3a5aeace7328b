import { isDeepStrictEqual } from 'node:util'
import { hasOneTimeRunStarted } from '../../shared/automationTiming'
import type { Automation, AutomationRunResult } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { ErrorLogService } from '../storage/errorLogService'
import { normalizeSessionUser } from '../storage/settingsRecord'
import type { RunCoordinator } from './runCoordinator'
import { AutomationStore } from './automationStore'
import { isCronExpression } from './cronTimes'
import type { PictureCycles } from './pictureCycles'
import {
  withChanges,
  withIdReplaced,
  addReactivationIfRescheduled,
  endWaitForRemovedTv,
  isOffBecauseTvWasRemoved,
  missingTv,
  type ReferencedKind,
} from './automationEdits'
import { normalizeAutomation } from './automationRecord'
import { assertValidAutomation } from './automationValidation'
import {
  everyMinute,
  isMissed,
  realClock,
  AutomationTimers,
  type Clock,
  type Timing,
} from './automationTimers'
import { isPlannedRunDoneOrUnderWay, isRunningElsewhere, isStillDue, isUnderWay } from './runConditions'
import { summarizeAutomationForLog, summarizeRunResult, type LogSchedulerEvent } from './schedulerLog'
import {
  accountAutomations,
  asAccountAutomation,
  asLocalAutomation,
  visibleAutomations,
  withAccountAutomationsReplaced,
  withAutomationReplaced,
} from './schedulerState'

const notFound = 'Automation not found'
const missedWithoutTv = 'Its time passed while its TV was removed.'
const closedDuringRun = 'Orvella was closed during this run.'
const CLOCK_TOLERANCE_MS = 60_000

export interface RunContext {
  source: 'cron' | 'one-time' | 'manual' | 'tray'
}

/** What a successful run couldn't do, in words for the user. Null if it has done everything. */
const shortfallOf = (result: unknown): string | null =>
  isObject(result) && typeof result.shortfall === 'string' ? result.shortfall : null

export type ActionExecutor = (automation: Automation, context: RunContext) => Promise<unknown>
/** A run that waits for its turn or is under way. */
interface Run {
  source: RunContext['source']
  /** The planned time. Null for runs that were started by hand. */
  due: number | null
  /**
   * The user who was signed in when the run began, even if they have signed out since. Undefined until the run begins.
   */
  owner?: SessionUser | null
  startedAt?: string
  /** Starts the planned run whose time came while this run was still under way. It is called when this run ends. */
  next?: () => void
}

interface InitializeOptions {
  onRunNoted?: (automation: Automation, patch: Partial<Automation>) => void
  /** Calls `run` when the automation's TVs are free. `readAutomation` returns the automation's current record. */
  runWhenTvsAreFree?: <T>(readAutomation: () => Automation | undefined, run: () => Promise<T>) => Promise<T>
  /** Coordinates the runs of the account's automations with the user's other computers. */
  runCoordinator?: Pick<
    RunCoordinator,
    'waitForTurnAndSyncAccount' | 'claimRun' | 'waitForResultOfOtherComputer'
  >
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
  pictureCycles: Pick<PictureCycles, 'clearForAutomation'>
  log: LogSchedulerEvent
  /** Called after each change to the automations, except when a run begins. */
  onChanged?: () => void
  clock?: Clock
}

/**
 * Stores the automations, and runs each at its time or on request. No method awaits anything between reading the state
 * and writing it, so two changes can't overwrite each other.
 */
export class SchedulerService {
  private readonly store: AutomationStore
  private readonly timers: AutomationTimers
  private readonly runs = new Map<string, Run>()
  private readonly clock: Clock
  private actionExecutor: ActionExecutor = () => Promise.reject(new Error('Automations have not started yet'))
  private options: InitializeOptions = {}
  private stopChecks = () => {}
  /**
   * The time at which the account or the user last confirmed that a one-time automation still has to run. The key is
   * the automation's id.
   */
  private readonly confirmedAt = new Map<string, number>()

  constructor(private readonly services: Services) {
    this.clock = services.clock ?? realClock
    this.store = new AutomationStore({ ...services, clock: this.clock })
    this.timers = new AutomationTimers(this.clock, (automation, kind, due) =>
      this.fire(automation, kind, due),
    )
  }

  async initialize(
    executor: ActionExecutor,
    sessionUser: SessionUser | null = null,
    options: InitializeOptions = {},
  ): Promise<void> {
    this.actionExecutor = executor
    this.store.user = normalizeSessionUser(sessionUser)
    this.options = options
    await this.store.convertStateOfEarlierVersion()
    await this.endInterruptedRuns()
    this.services.log('initialized', {
      sessionUserId: this.store.user?.id ?? null,
      enabledScheduleCount: this.store.enabledSortedByDate().length,
      totalScheduleCount: this.store.visible().length,
      totalUserCount: Object.keys(this.store.read().users).length,
    })
    this.store.enabledSortedByDate().forEach((automation) => this.startTimer(automation))
    this.stopChecks = everyMinute(this.clock, (clockSetBy) => this.checkEachMinute(clockSetBy))
  }

  async shutdown(): Promise<void> {
    this.stopChecks()
    this.services.log('shutdown', { activeTaskCount: this.timers.ids.length })
    this.timers.ids.forEach((id) => this.stopTimer(id))
    const begun = [...this.runs].filter(([, run]) => run.startedAt)
    await Promise.all(begun.map(([id, run]) => this.noteEnd(id, run, closedDuringRun)))
  }

  /**
   * Marks runs as ended if a crash has interrupted them. Otherwise, other computers and "Run Now" would treat them as
   * still under way.
   */
  private async endInterruptedRuns(): Promise<void> {
    const owner = this.store.user
    for (const [id, startedAt] of Object.entries(this.store.read().begunRuns ?? {})) {
      const automation = this.store.find(id)
      if (!automation || Date.parse(automation.lastRunAt ?? '') !== Date.parse(startedAt)) continue
      if (!isUnderWay(automation)) continue
      await this.noteEnd(id, { owner, startedAt }, closedDuringRun)
    }
  }

  getSessionUser(): SessionUser | null {
    return this.store.user
  }

  async setSessionUser(user: SessionUser | null = null): Promise<void> {
    const before = this.store.user
    const next = normalizeSessionUser(user)
    this.store.user = next
    this.restartTimers()
    const enabledScheduleCount = this.store.enabledSortedByDate().length
    if (!next) this.services.log('session-user-cleared', { enabledScheduleCount })
    else if (next.id !== before?.id || next.email !== before?.email) {
      this.services.log('session-user-set', { sessionUserId: next.id, enabledScheduleCount })
    }
  }

  /** Call this after the computer slept, because timers may stop during sleep. */
  resumeAfterSleep(): void {
    this.timers.restartAll()
  }

  async getAutomationsNewestFirst(): Promise<Automation[]> {
    return this.store.visible().sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  }

  async getAutomations(): Promise<Automation[]> {
    return this.store.visible()
  }

  async getAutomationById(id: string): Promise<Automation | null> {
    return this.store.find(id) ?? null
  }

  async getAccountAutomations(): Promise<Automation[]> {
    return accountAutomations(this.store.read(), this.store.user)
  }

  /** The ids of a user's automations on the account. The user needn't be signed in now. */
  accountAutomationIds(userId: string): string[] {
    return (this.store.read().users[userId]?.schedules ?? []).map(({ id }) => id)
  }

  /**
   * Replaces the user's automations by the account's list. In the same write, the automations in `toMakeLocal` become
   * automations of this computer. If this computer and the account have an automation with the same id, only the
   * account's version is kept.
   */
  async replaceCurrentUserAccountAutomations(
    automations: readonly unknown[],
    toMakeLocal: readonly Automation[] = [],
  ): Promise<Automation[]> {
    const user = this.requireSessionUser()
    const fromAccount = (Array.isArray(automations) ? automations : [])
      .filter(isObject)
      .map((one) => asAccountAutomation(one, user))
    const isAccounts = ({ id }: Automation) => fromAccount.some((other) => other.id === id)
    const state = this.store.read()
    const deviceSchedules = [...state.deviceSchedules, ...toMakeLocal.map(asLocalAutomation)].filter(
      (one) => !isAccounts(one),
    )
    const gone = accountAutomations(state, user).filter((one) => !isAccounts(one))
    await this.store.write(withAccountAutomationsReplaced({ ...state, deviceSchedules }, user, fromAccount))
    for (const { id } of gone) if (!this.store.find(id)) await this.forget(id)
    this.restartTimers(() => true)
    return this.store.visible()
  }

  async upsertCopyOfAccountAutomation(automation: unknown): Promise<Automation> {
    const user = this.requireSessionUser()
    const mirrored = asAccountAutomation(automation, user)
    const state = this.store.read()
    const list = accountAutomations(state, user)
    const isKnown = list.some(({ id }) => id === mirrored.id)
    const next = isKnown ? list.map((one) => (one.id === mirrored.id ? mirrored : one)) : [...list, mirrored]
    await this.store.writeOrThrow(withAccountAutomationsReplaced(state, user, next))
    this.restartTimers(({ id }) => id === mirrored.id)
    return mirrored
  }

  async deleteCopyOfAccountAutomation(id: string): Promise<{ ok: true }> {
    const user = this.requireSessionUser()
    const state = this.store.read()
    if (state.users[user.id]) {
      const rest = accountAutomations(state, user).filter((one) => one.id !== id)
      await this.store.writeOrThrow(withAccountAutomationsReplaced(state, user, rest))
      await this.forget(id)
      this.restartTimers()
    }
    return { ok: true }
  }

  async createAutomation(record: Partial<Automation>): Promise<Automation> {
    const user = record.storageScope === 'account' ? this.store.user : null
    const now = this.store.currentIsoTime()
    const automation = normalizeAutomation({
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
    assertValidAutomation(automation)
    const state = this.store.read()
    await this.store.writeOrThrow(
      user
        ? withAccountAutomationsReplaced(state, user, [...accountAutomations(state, user), automation])
        : { ...state, deviceSchedules: [...state.deviceSchedules, automation] },
    )
    this.startTimer(automation, { isFresh: true })
    this.services.log('created', { schedule: summarizeAutomationForLog(automation) })
    return automation
  }

  async updateAutomation(id: string, changes: Partial<Automation> = {}): Promise<Automation> {
    const current = this.store.find(id)
    if (!current) throw new Error(notFound)
    const next = withChanges(current, {
      ...this.addReactivationIfRescheduled(id, changes),
      updatedAt: this.store.currentIsoTime(),
    })
    assertValidAutomation(next)
    await this.store.writeOrThrow(withAutomationReplaced(this.store.read(), this.store.user, id, next))
    this.stopTimer(id)
    this.startTimer(next, { isFresh: true })
    this.services.log('updated', { schedule: summarizeAutomationForLog(next) })
    return next
  }

  /** Changes an automation of the account, and stores it as one of this computer. */
  async updateAndMakeLocal(id: string, changes: Partial<Automation>): Promise<Automation> {
    const current = this.store.find(id)
    if (!current) throw new Error(notFound)
    const updatedAt = this.store.currentIsoTime()
    const next = asLocalAutomation(
      withChanges(current, { ...this.addReactivationIfRescheduled(id, changes), updatedAt }),
    )
    assertValidAutomation(next)
    const others = withAutomationReplaced(this.store.read(), this.store.user, id, null)
    await this.store.writeOrThrow({ ...others, deviceSchedules: [...others.deviceSchedules, next] })
    this.startTimer(next, { isFresh: true })
    return next
  }

  /**
   * Returns a user's changes to an automation. If it was switched off after its one-time run or because its TV was
   * removed, and the user has chosen a new time or TV, the returned changes also switch it on again.
   */
  addReactivationIfRescheduled(id: string, changes: Partial<Automation>): Partial<Automation> {
    const current = this.store.find(id)
    if (!current) return changes
    return addReactivationIfRescheduled(current, endWaitForRemovedTv(current, changes), this.clock.now())
  }

  async deleteAutomation(id: string): Promise<{ ok: true }> {
    const automation = this.store.find(id)
    if (!automation) throw new Error(notFound)
    await this.store.writeOrThrow(withAutomationReplaced(this.store.read(), this.store.user, id, null))
    this.stopTimer(id)
    this.runs.delete(id)
    await this.forget(id)
    this.services.log('deleted', { schedule: summarizeAutomationForLog(automation) })
    return { ok: true }
  }

  /** Deletes what is stored about an automation that no longer exists. */
  private async forget(id: string): Promise<void> {
    this.confirmedAt.delete(id)
    await this.services.pictureCycles.clearForAutomation(id).catch(() => false)
  }

  runNow(id: string): Promise<AutomationRunResult> {
    return this.runAutomationById(id, { source: 'manual' })
  }

  /** Whether the user has added a TV again whose automations were switched off when it was removed. */
  hasAutomationsToSwitchOn(savedTvKeys: readonly unknown[]): boolean {
    return this.store
      .visible()
      .some((one) => isOffBecauseTvWasRemoved(one) && savedTvKeys.includes(one.targetDeviceKey))
  }

  /**
   * Switches off the automations whose TV isn't saved any more, and switches them on again when the TV is back. Returns
   * the changed automations.
   */
  async disableAutomationsWithMissingTargetTv(savedTvKeys: readonly unknown[] = []): Promise<Automation[]> {
    const allowed = new Set(savedTvKeys.flatMap((key) => (typeof key === 'string' && key.trim()) || []))
    const now = this.clock.now()
    const changed = await this.store.changeVisible((automation) => {
      const { enabled, runType, oneTimeAt, targetType, targetDeviceKey } = automation
      if (targetType !== 'specific-tv' || !targetDeviceKey) return null
      const isThere = allowed.has(targetDeviceKey)
      if (enabled) return isThere ? null : { enabled: false, lastError: missingTv }
      if (!isThere || !isOffBecauseTvWasRemoved(automation)) return null
      // A one-time automation would run at once if it was switched on after its time.
      const isMissed = runType === 'one-time' && Date.parse(oneTimeAt ?? '') <= now
      return isMissed ? { lastError: missedWithoutTv } : { enabled: true, lastError: null }
    })
    for (const automation of changed) {
      if (automation.enabled) {
        this.startTimer(automation)
        continue
      }
      this.stopTimer(automation.id)
      const summary = summarizeAutomationForLog(automation)
      this.services.log('auto-disabled', { schedule: summary, reason: 'target-tv-removed' })
    }
    return changed
  }

  /** Updates the automations of a saved TV whose key has changed, and returns them. */
  async changeTvKey(oldKey: TvKey, newKey: TvKey): Promise<Automation[]> {
    return this.store.changeVisible(({ targetDeviceKey }) =>
      targetDeviceKey === oldKey ? { targetDeviceKey: newKey } : null,
    )
  }

  /** Updates the automations that use a collection, scene or wall whose id has changed, and returns them. */
  async changeReferencedId(kind: ReferencedKind, oldId: string, newId: string): Promise<Automation[]> {
    return this.store.changeVisible(({ action }) => {
      const moved = withIdReplaced(action, kind, oldId, newId)
      return isDeepStrictEqual(moved, action) ? null : { action: moved }
    })
  }

  /**
   * Runs an automation when its TVs are free. The user can also run a paused automation. Does nothing if the automation
   * is deleted or paused while it waits for its TVs. If the run fails, stores the failure and then rejects.
   */
  async runAutomationById(
    id: string,
    { source }: RunContext = { source: 'cron' },
    due: number | null = null,
  ): Promise<AutomationRunResult> {
    const current = this.runs.get(id)
    if (current) {
      // The automation is still running. If the user started that run by hand and the new run is a planned one, the new
      // run starts when the other one ends. Otherwise, the new run is skipped.
      if (due !== null && current.due === null) {
        current.next = () => void this.runAtItsTime(id, source, due)
      }
      return this.skip({ id }, source, 'already-running')
    }
    const requested = this.store.find(id)
    if (!requested) throw new Error(notFound)
    const run: Run = { source, due }
    this.runs.set(id, run)
    const { runWhenTvsAreFree = (_read, begin) => begin() } = this.options
    try {
      return await runWhenTvsAreFree(
        () => this.store.find(id),
        () => this.run(requested, run),
      )
    } finally {
      if (this.runs.get(id) === run) this.runs.delete(id)
      run.next?.()
    }
  }

  private async run(requested: Automation, run: Run): Promise<AutomationRunResult> {
    const { log } = this.services
    const { source, due } = run
    const { id } = requested
    const isPlanned = due !== null
    const runCoordinator = requested.storageScope === 'account' ? this.options.runCoordinator : undefined
    // "Run Now" also runs a paused automation, but not one that was paused while it waited for its turn.
    if (!isPlanned && requested.enabled && !this.store.find(id)?.enabled) {
      return this.skip(requested, source, 'no-longer-due')
    }
    await runCoordinator?.waitForTurnAndSyncAccount(requested, isPlanned)
    const current = this.store.find(id)
    if (!current) return this.skip(requested, source, 'no-longer-due')
    const now = this.clock.now()
    if (
      isPlanned
        ? isPlannedRunDoneOrUnderWay(current, due, now)
        : runCoordinator && isRunningElsewhere(current, now)
    ) {
      runCoordinator?.waitForResultOfOtherComputer(id)
      return this.skip(requested, source, 'already-running')
    }
    if (isPlanned && !isStillDue(current, due, now)) return this.skip(requested, source, 'no-longer-due')

    run.owner = this.store.user
    run.startedAt = this.store.currentIsoTime()
    const automation = { ...current, lastRunAt: run.startedAt }
    const begunRuns = Object.fromEntries(
      [...this.runs].flatMap(([other, { startedAt }]) => (startedAt ? [[other, startedAt]] : [])),
    )
    // Doesn't call `onChanged`, because lists of automations don't show that a run has begun.
    await this.store.writeWithoutOnChanged({
      ...withAutomationReplaced(this.store.read(), run.owner, id, automation),
      begunRuns,
    })
    if (runCoordinator && !(await runCoordinator.claimRun(automation, due))) {
      runCoordinator.waitForResultOfOtherComputer(id)
      return this.skip(requested, source, 'already-running')
    }
    const event = { schedule: summarizeAutomationForLog(automation), source, startedAt: run.startedAt }
    log('run-started', event)
    try {
      const result = await this.actionExecutor(automation, { source })
      const finishedAt = await this.noteEnd(id, run, shortfallOf(result), 'success')
      log('run-succeeded', { ...event, finishedAt, result: summarizeRunResult(result) })
      return { ok: true, result }
    } catch (error) {
      const lastError = messageOf(error) || 'Unknown scheduler error'
      const finishedAt = await this.noteEnd(id, run, lastError)
      log('run-failed', { ...event, finishedAt, error: lastError })
      throw error
    }
  }

  private skip(
    { id }: Pick<Automation, 'id'>,
    source: RunContext['source'],
    reason: 'already-running' | 'no-longer-due',
  ): AutomationRunResult {
    this.services.log('run-skipped', { schedule: { id }, source, reason })
    return { ok: false, skipped: true, reason }
  }

  /**
   * Stores the result of a run in the automation's current record, because the user may have changed the automation
   * during the run.
   */
  private async noteEnd(
    id: string,
    { owner = null, startedAt }: Pick<Run, 'owner' | 'startedAt'>,
    lastError: string | null,
    lastRunStatus: 'success' | 'failed' = 'failed',
  ): Promise<string> {
    const finishedAt = this.store.currentIsoTime()
    const state = this.store.read()
    const automation = visibleAutomations(state, owner).find((one) => one.id === id)
    if (!automation) return finishedAt
    const outcome = {
      lastRunAt: startedAt!,
      lastRunFinishedAt: finishedAt,
      lastRunStatus,
      lastError,
    }
    const wasOnlyRun = hasOneTimeRunStarted({ ...automation, ...outcome }, this.clock.now())
    const isOver = automation.enabled && wasOnlyRun
    const patch: Partial<Automation> = {
      ...outcome,
      // The user may have removed the TV during the run. This text then switches the automation on again when the TV is
      // added again.
      ...(!wasOnlyRun && isOffBecauseTvWasRemoved(automation) && { lastError: missingTv }),
      ...(isOver && { enabled: false, ...(lastRunStatus === 'success' && { completedAt: finishedAt }) }),
    }
    const next = { ...automation, ...patch, updatedAt: finishedAt }
    await this.store.write(withAutomationReplaced(state, owner, id, next))
    if (next.storageScope === 'account') this.options.onRunNoted?.(next, patch)
    return finishedAt
  }

  /**
   * Restarts the timers of all automations that are switched on. `isFresh` returns true for an automation if the
   * account has just confirmed that the automation still has to run.
   */
  private restartTimers(isFresh: (automation: Automation) => boolean = () => false): void {
    const timings = new Map(this.timers.ids.map((id) => [id, this.timers.timingOf(id)]))
    this.timers.ids.forEach((id) => this.stopTimer(id))
    for (const automation of this.store.enabledSortedByDate()) {
      this.startTimer(automation, { earlier: timings.get(automation.id), isFresh: isFresh(automation) })
    }
  }

  private startTimer(
    automation: Automation,
    { earlier, isFresh }: { earlier?: Timing; isFresh?: boolean } = {},
  ): void {
    const { log, errorLog } = this.services
    this.stopTimer(automation.id)
    if (!automation.enabled || !automation.scheduled || automation.runType === 'manual') return
    if (hasOneTimeRunStarted(automation, this.clock.now())) return
    const summary = summarizeAutomationForLog(automation)
    if (automation.runType === 'one-time') {
      const due = Date.parse(automation.oneTimeAt ?? '')
      if (Number.isNaN(due)) {
        log('run-skipped', { schedule: summary, source: 'one-time', reason: 'invalid-one-time-date' })
        return
      }
      if (isFresh) this.confirmedAt.set(automation.id, this.clock.now())
      if (this.runs.get(automation.id)?.due === due) return
      if (this.mayHaveRunElsewhere(automation, due)) return this.options.onMissedAccountRun?.()
    } else if (!isCronExpression(automation.cronExpression)) {
      log('registration-skipped', { schedule: summary, reason: 'invalid-cron-expression' })
      return
    }
    try {
      this.timers.start(automation, earlier)
    } catch (error) {
      const reason = 'scheduler-registration-failed'
      log('registration-skipped', { schedule: summary, reason, error: messageOf(error) })
      errorLog.captureError(error, { scope: 'scheduler-registration', schedule: summary })
      return
    }
    log('registered', { schedule: summary })
  }

  private stopTimer(id: string): void {
    if (this.timers.stop(id)) this.services.log('unregistered', { schedule: { id } })
  }

  private fire(automation: Automation, kind: Timing['kind'], due: number): void {
    const source = kind === 'one-time' ? 'one-time' : 'cron'
    if (kind === 'one-time' && this.mayHaveRunElsewhere(automation, due))
      return this.options.onMissedAccountRun?.()
    this.services.log(`${source}-fired`, { schedule: summarizeAutomationForLog(automation), source })
    void this.runAtItsTime(automation.id, source, due)
  }

  private async runAtItsTime(id: string, source: RunContext['source'], due: number): Promise<void> {
    await this.runAutomationById(id, { source }, due).catch((error: unknown) =>
      console.error(`[Scheduler] Failed to run schedule ${id}:`, error),
    )
  }

  /** Whether an automation was missed here, but may have run on another of the user's computers. */
  private mayHaveRunElsewhere({ id, storageScope }: Automation, due: number): boolean {
    return (
      storageScope === 'account' && isMissed(due, this.clock.now()) && (this.confirmedAt.get(id) ?? 0) < due
    )
  }

  private checkEachMinute(clockSetBy: number): void {
    if (Math.abs(clockSetBy) > CLOCK_TOLERANCE_MS) this.timers.restartAll({ isClockSetBack: clockSetBy < 0 })
    const waitsForAccount = (automation: Automation) =>
      automation.runType === 'one-time' &&
      !this.timers.has(automation.id) &&
      !this.runs.has(automation.id) &&
      !hasOneTimeRunStarted(automation, this.clock.now()) &&
      this.mayHaveRunElsewhere(automation, Date.parse(automation.oneTimeAt ?? ''))
    if (this.store.enabledSortedByDate().some(waitsForAccount)) this.options.onMissedAccountRun?.()
  }

  private requireSessionUser(): SessionUser {
    if (!this.store.user) throw new Error('Sign in to use automations')
    return this.store.user
  }
}
