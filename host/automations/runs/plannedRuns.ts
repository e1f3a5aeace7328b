import { hasOneTimeRunStarted } from '../../../shared/automations/automationTiming'
import type { Automation } from '../../../shared/bridge/automations'
import { messageOf } from '../../../shared/messageOf'
import type { ErrorLogService } from '../../storage/errorLogService'
import type { AutomationRuns, RunContext } from './automationRuns'
import type { AutomationStore } from '../records/automationStore'
import { AutomationTimers, everyMinute, type AutomationTimer, type Clock } from './automationTimers'
import { isOverAMinuteLate, LONGEST_DELAY_MS } from './runConditions'
import { isCronExpression } from './cronTimes'
import { summarizeAutomationForLog, type LogSchedulerEvent } from '../schedulerLog'

const CLOCK_TOLERANCE_MS = 60_000

interface Context {
  store: Pick<AutomationStore, 'enabledSortedByOneTimeDate'>
  runs: Pick<AutomationRuns, 'runPlanned' | 'repeatPlannedIfFailed' | 'isRunWaitingOrUnderWay'>
  errorLog: Pick<ErrorLogService, 'captureError'>
  log: LogSchedulerEvent
  clock: Clock
}

/** Starts each automation at its planned time. */
export class PlannedRuns {
  private readonly timers: AutomationTimers
  /**
   * The time at which the account or the user last confirmed that an automation still has to run. The key is the
   * automation's id.
   */
  private readonly confirmedAt = new Map<string, number>()
  /** The latest run that was started for each automation. The key is the automation's id. */
  private readonly latestRuns = new Map<string, { source: RunContext['source']; due: number }>()
  private syncAfterMissedAccountRun = () => {}
  private stopChecks = () => {}

  constructor(private readonly context: Context) {
    this.timers = new AutomationTimers(context.clock, (automation, due) => this.fire(automation, due))
  }

  /**
   * Starts the timers of all automations. `syncAfterMissedAccountRun` is called when a one-time automation of the
   * account was missed, for example during a sleep. It must sync with the account: another computer of the user may
   * have run the automation, so it runs here only after the account's list was read. The call is repeated each minute
   * until then.
   */
  start(syncAfterMissedAccountRun = () => {}): void {
    this.syncAfterMissedAccountRun = syncAfterMissedAccountRun
    // If the computer is started some minutes after an automation's time, the automation still runs, unless it has run
    // or was changed since.
    const now = this.context.clock.now()
    for (const automation of this.context.store.enabledSortedByOneTimeDate()) {
      const changedAt = Date.parse(automation.updatedAt) || now
      this.startOrStopTimer(automation, Math.min(now, Math.max(now - LONGEST_DELAY_MS, changedAt)))
    }
    // The missed automations run in the order of their planned times.
    this.timers.restartAll()
    this.stopChecks = everyMinute(this.context.clock, (clockChangeMs) => this.checkEachMinute(clockChangeMs))
  }

  end(): void {
    this.stopChecks()
    this.context.log('shutdown', { activeTaskCount: this.timers.ids.length })
    this.timers.ids.forEach((id) => this.stopPlanning(id))
  }

  /**
   * Plans an automation's next run, or cancels it if the automation is off. A one-time automation whose time has passed
   * runs at once. Call this when the user or the account has changed the automation.
   */
  plan(automation: Automation): void {
    this.setConfirmedAtToNow([automation])
    this.startOrStopTimer(automation)
  }

  /** Plans the next runs of the automations that the signed-in user sees, and cancels those of all others. */
  planAll(): void {
    const automations = this.context.store.enabledSortedByOneTimeDate()
    const isOver = (id: string) => !automations.some((automation) => automation.id === id)
    this.timers.ids.filter(isOver).forEach((id) => this.stopPlanning(id))
    automations.forEach((automation) => this.startOrStopTimer(automation))
  }

  /** Stores that the user or the account has just confirmed that these automations still have to run. */
  setConfirmedAtToNow(automations: readonly Automation[]): void {
    for (const { id } of automations) this.confirmedAt.set(id, this.context.clock.now())
  }

  /** Cancels the automation's next run. A run that has already begun continues. */
  stopPlanning(id: string): void {
    if (this.timers.stop(id)) this.context.log('unregistered', { schedule: { id } })
  }

  /**
   * Restarts all timers, because they may have stopped during sleep. Also repeats runs that have failed in the last
   * minutes: a sleeping computer wakes up for some seconds from time to time, often without a network, and runs that
   * begin then reach no TV.
   */
  resumeAfterSleep(): void {
    this.timers.restartAll()
    const earliest = this.context.clock.now() - LONGEST_DELAY_MS
    for (const [id, { source, due }] of this.latestRuns) {
      if (due >= earliest) this.context.runs.repeatPlannedIfFailed(id, source, due)
    }
  }

  /**
   * Starts or replaces the automation's timer, or stops it if no run is planned. Replacing a timer isn't logged: that
   * happens at each sync with the account, and the log only keeps the newest events.
   */
  private startOrStopTimer(automation: Automation, after?: number): void {
    const { log } = this.context
    const earlier = this.timers.stop(automation.id)
    const isStarted = this.isWaitingForItsTime(automation) && this.tryToStartTimer(automation, earlier, after)
    if (isStarted && !earlier) log('registered', { schedule: summarizeAutomationForLog(automation) })
    if (!isStarted && earlier) log('unregistered', { schedule: { id: automation.id } })
  }

  private tryToStartTimer(
    automation: Automation,
    earlier: AutomationTimer | undefined,
    after?: number,
  ): boolean {
    const { log, errorLog } = this.context
    const { runType, cronExpression } = automation
    const schedule = summarizeAutomationForLog(automation)
    if (this.mayHaveRunElsewhere(automation)) {
      this.syncAfterMissedAccountRun()
    } else if (runType === 'one-time' && Number.isNaN(timeOf(automation))) {
      log('run-skipped', { schedule, source: 'one-time', reason: 'invalid-one-time-date' })
    } else if (runType === 'recurring' && !isCronExpression(cronExpression)) {
      log('registration-skipped', { schedule, reason: 'invalid-cron-expression' })
    } else {
      try {
        this.timers.start(automation, earlier, after)
        return true
      } catch (error) {
        const reason = 'scheduler-registration-failed'
        log('registration-skipped', { schedule, reason, error: messageOf(error) })
        errorLog.captureError(error, { scope: 'scheduler-registration', schedule })
      }
    }
    return false
  }

  private fire(automation: Automation, due: number): void {
    if (this.mayHaveRunElsewhere(automation)) return this.syncAfterMissedAccountRun()
    const source = automation.runType === 'one-time' ? 'one-time' : 'cron'
    this.context.log(`${source}-fired`, { schedule: summarizeAutomationForLog(automation), source })
    this.latestRuns.set(automation.id, { source, due })
    void this.context.runs.runPlanned(automation.id, source, due)
  }

  /** False for automations that are paused or only run by hand, and for a one-time automation whose run has begun. */
  private isWaitingForItsTime(automation: Automation): boolean {
    const { id, enabled, runType } = automation
    if (!enabled || runType === 'manual') return false
    if (runType === 'recurring') return true
    const hasBegun = hasOneTimeRunStarted(automation, this.context.clock.now())
    return !hasBegun && !this.context.runs.isRunWaitingOrUnderWay(id, timeOf(automation))
  }

  /** Whether a one-time automation was missed here, but may have run on another of the user's computers. */
  private mayHaveRunElsewhere(automation: Automation): boolean {
    const { id, runType, storageScope } = automation
    const due = timeOf(automation)
    return (
      runType === 'one-time' &&
      storageScope === 'account' &&
      isOverAMinuteLate(due, this.context.clock.now()) &&
      (this.confirmedAt.get(id) ?? 0) < due
    )
  }

  private checkEachMinute(clockChangeMs: number): void {
    if (Math.abs(clockChangeMs) > CLOCK_TOLERANCE_MS)
      this.timers.restartAll({ isClockSetBack: clockChangeMs < 0 })
    const waitsForAccount = (automation: Automation) =>
      this.isWaitingForItsTime(automation) && this.mayHaveRunElsewhere(automation)
    if (this.context.store.enabledSortedByOneTimeDate().some(waitsForAccount))
      this.syncAfterMissedAccountRun()
  }
}

const timeOf = ({ oneTimeAt }: Automation): number => Date.parse(oneTimeAt ?? '')
