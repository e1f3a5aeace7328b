import { hasOneTimeRunStarted } from '../../../shared/automations/automationTiming'
import type { Automation, AutomationRunResult } from '../../../shared/bridge/automations'
import type { SessionUser } from '../../../shared/bridge/settings'
import { isObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import type { AutomationStore } from '../records/automationStore'
import type { Clock } from './automationTimers'
import { isOffBecauseTvWasRemoved, TARGET_TV_GONE_MESSAGE } from '../records/removedTvs'
import { hasSucceededOrIsUnderWay, isStillPlannedOrMustBeRetried, isUnderWay } from './runConditions'
import type { RunCoordinator } from './runCoordinator'
import { summarizeAutomationForLog, summarizeRunResultForLog, type LogSchedulerEvent } from '../schedulerLog'
import { visibleAutomations, withAutomation } from '../records/schedulerState'

export interface RunContext {
  source: 'cron' | 'one-time' | 'manual' | 'tray'
  /** The planned time. Null or missing for runs that were started by hand. */
  due?: number | null
}

export type ActionExecutor = (automation: Automation, context: RunContext) => Promise<unknown>

export interface RunOptions {
  /** Called when the result of a run was stored, if the automation belongs to the account. `patch` has the result. */
  onAccountRunEnded?: (automation: Automation, patch: Partial<Automation>) => void
  /** Calls `run` when the automation's TVs are free. `readAutomation` returns the automation's current record. */
  runWhenTvsAreFree?: <T>(readAutomation: () => Automation | undefined, run: () => Promise<T>) => Promise<T>
  /** Coordinates the runs of the account's automations with the user's other computers. */
  runCoordinator?: Pick<
    RunCoordinator,
    'syncAccountBeforeRun' | 'reachTvsAndWaitForTurn' | 'claimRun' | 'pollResultOfOtherComputer'
  >
}

/** A run that waits for its turn or is under way. */
interface Run {
  source: RunContext['source']
  /** The planned time. Null for runs that were started by hand. */
  due: number | null
  /** Missing while the run waits for its turn. */
  begun?: BegunRun
  /** Starts the next run. It is called when this run ends. */
  next?: () => void
}

interface BegunRun {
  startedAt: string
  /** The user who was signed in when the run began, even if they have signed out since. */
  owner: SessionUser | null
}

type Outcome = Pick<Automation, 'lastRunStatus' | 'lastError'>

const closedDuringRun: Outcome = {
  lastRunStatus: 'failed',
  lastError: 'Orvella was closed during this run.',
}

interface Context {
  store: AutomationStore
  log: LogSchedulerEvent
  clock: Clock
}

/** Runs automations, each only once at a time, and stores the results. */
export class AutomationRuns {
  private readonly runs = new Map<string, Run>()
  private execute: ActionExecutor = () => Promise.reject(new Error('Automations have not started yet'))
  private options: RunOptions = {}

  constructor(private readonly context: Context) {}

  /**
   * The number of runs that wait for their turn or are under way.
   *
   * @internal
   */
  get size(): number {
    return this.runs.size
  }

  /** Also marks runs as failed if a crash has interrupted them. */
  async initialize(execute: ActionExecutor, options: RunOptions): Promise<void> {
    this.execute = execute
    this.options = options
    await this.endInterruptedRuns()
  }

  /** Stores that the current runs have failed, because Orvella quits. */
  async markCurrentRunsAsFailed(): Promise<void> {
    await Promise.all(this.begunRuns().map(([id, begun]) => this.noteEnd(id, begun, closedDuringRun)))
  }

  /** Whether the run that was planned for this time waits for its turn or is under way. */
  isRunWaitingOrUnderWay(id: string, due: number): boolean {
    return this.runs.get(id)?.due === due
  }

  /**
   * If the user has started the automation by hand, the planned run begins when that run ends. If an earlier planned
   * run is still under way, for example because the computer has slept during it, the new one only begins if that run
   * fails.
   */
  async runPlanned(id: string, source: RunContext['source'], due: number): Promise<void> {
    const current = this.runs.get(id)
    if (current?.due === null) {
      current.next = () => void this.runPlanned(id, source, due)
      return
    }
    if (current) current.next = () => this.repeatPlannedIfFailed(id, source, due)
    await this.runOrThrow(id, source, due).catch((error: unknown) =>
      console.error(`[Scheduler] Failed to run schedule ${id}:`, error),
    )
  }

  /** Repeats a planned run that has failed. If it is still under way, repeats it as soon as it fails. */
  repeatPlannedIfFailed(id: string, source: RunContext['source'], due: number): void {
    const current = this.runs.get(id)
    if (current?.due === due) current.next = () => this.repeatPlannedIfFailed(id, source, due)
    else if (!current && this.context.store.findVisibleToUser(id)?.lastRunStatus === 'failed')
      void this.runPlanned(id, source, due)
  }

  /**
   * Runs an automation when its TVs are free. The user can also run a paused automation. Does nothing if the automation
   * is deleted or paused while it waits for its TVs. If the run fails, stores the failure and then rejects. `due` is
   * the planned time, or null for runs that were started by hand.
   */
  async runOrThrow(
    id: string,
    source: RunContext['source'],
    due: number | null = null,
  ): Promise<AutomationRunResult> {
    const { store } = this.context
    if (this.runs.has(id)) return this.skip(id, source, 'already-running')
    const requested = store.findVisibleToUser(id)
    if (!requested) throw new Error('Automation not found')
    const run: Run = { source, due }
    this.runs.set(id, run)
    const { runWhenTvsAreFree = (_read, begin) => begin() } = this.options
    try {
      return await runWhenTvsAreFree(
        () => store.findVisibleToUser(id),
        () => this.runIfStillWanted(requested, run),
      )
    } finally {
      this.runs.delete(id)
      run.next?.()
    }
  }

  private async runIfStillWanted(requested: Automation, run: Run): Promise<AutomationRunResult> {
    const { store, clock } = this.context
    const { source, due } = run
    const { id, storageScope, enabled } = requested
    // "Run Now" also runs a paused automation, but not one that was paused while it waited for its TVs.
    if (due === null && enabled && !store.findVisibleToUser(id)?.enabled)
      return this.skip(id, source, 'no-longer-due')

    const coordinator = storageScope === 'account' ? this.options.runCoordinator : undefined
    const leaveToOtherComputer = () => {
      coordinator?.pollResultOfOtherComputer(id)
      return this.skip(id, source, 'already-running')
    }
    /** Returns null if the automation still has to run, according to the account's current list. */
    const syncAndSkipIfUnwanted = async (options?: { isFirstOfPlannedRun: boolean }) => {
      await coordinator?.syncAccountBeforeRun(options)
      const current = store.findVisibleToUser(id)
      const now = clock.now()
      if (current && hasSucceededOrIsUnderWay(current, due, now)) return leaveToOtherComputer()
      const isWanted = current && (due === null || isStillPlannedOrMustBeRetried(current, due, now))
      return isWanted ? null : this.skip(id, source, 'no-longer-due')
    }
    if (coordinator && due !== null) {
      // Before any TV is woken, checks whether this run is still wanted. On another computer, the automation may have
      // run already, or the user may have paused or deleted it.
      const skippedEarly = await syncAndSkipIfUnwanted({ isFirstOfPlannedRun: true })
      if (skippedEarly) return skippedEarly
      // Reads the automation again, because the user may have chosen other TVs for it on another computer.
      await coordinator.reachTvsAndWaitForTurn(store.findVisibleToUser(id)!)
    }
    const skipped = await syncAndSkipIfUnwanted()
    if (skipped) return skipped
    const current = store.findVisibleToUser(id)!
    const begun = (run.begun = { startedAt: store.currentIsoTime(), owner: store.user })
    const automation = await this.noteBeginning(current, begun)
    if (coordinator && !(await coordinator.claimRun(automation, due))) return leaveToOtherComputer()
    return this.executeAndNoteEnd(automation, run, begun)
  }

  private async executeAndNoteEnd(
    automation: Automation,
    { source, due }: Run,
    begun: BegunRun,
  ): Promise<AutomationRunResult> {
    const { log } = this.context
    const { id } = automation
    const event = { schedule: summarizeAutomationForLog(automation), source, startedAt: begun.startedAt }
    log('run-started', event)
    try {
      const result = await this.execute(automation, { source, due })
      const success = { lastRunStatus: 'success', lastError: shortfallOf(result) } as const
      const finishedAt = await this.noteEnd(id, begun, success)
      log('run-succeeded', { ...event, finishedAt, result: summarizeRunResultForLog(result) })
      return { ok: true, result }
    } catch (error) {
      const lastError = messageOf(error) || 'Unknown scheduler error'
      const finishedAt = await this.noteEnd(id, begun, { lastRunStatus: 'failed', lastError })
      log('run-failed', { ...event, finishedAt, error: lastError })
      throw error
    }
  }

  private skip(
    id: string,
    source: RunContext['source'],
    reason: 'already-running' | 'no-longer-due',
  ): AutomationRunResult {
    this.context.log('run-skipped', { schedule: { id }, source, reason })
    return { ok: false, skipped: true, reason }
  }

  private begunRuns(): [id: string, begun: BegunRun][] {
    return [...this.runs].flatMap(([id, { begun }]) => (begun ? [[id, begun]] : []))
  }

  /** Stores that a run has begun, and returns the automation's new record. */
  private async noteBeginning(current: Automation, { startedAt, owner }: BegunRun): Promise<Automation> {
    const { store } = this.context
    const automation = { ...current, lastRunAt: startedAt }
    // Doesn't call `onChanged`, because lists of automations don't show that a run has begun.
    await store.writeWithoutOnChanged({
      ...withAutomation(store.read(), owner, automation),
      begunRuns: Object.fromEntries(this.begunRuns().map(([id, begun]) => [id, begun.startedAt])),
    })
    return automation
  }

  /**
   * Stores the result of a run in the automation's current record, because the user may have changed the automation
   * during the run. Returns the time at which the run ended.
   */
  private async noteEnd(id: string, { startedAt, owner }: BegunRun, outcome: Outcome): Promise<string> {
    const { store, clock } = this.context
    const finishedAt = store.currentIsoTime()
    const state = store.read()
    const automation = visibleAutomations(state, owner).find((one) => one.id === id)
    if (!automation) return finishedAt
    const result = { lastRunAt: startedAt, lastRunFinishedAt: finishedAt, ...outcome }
    const wasOnlyRun = hasOneTimeRunStarted({ ...automation, ...result }, clock.now())
    const patch: Partial<Automation> = {
      ...result,
      // If the user has removed the TV during the run, this text replaces the run's error. It tells Orvella later to
      // switch the automation on again when the user adds the TV again.
      ...(!wasOnlyRun && isOffBecauseTvWasRemoved(automation) && { lastError: TARGET_TV_GONE_MESSAGE }),
      ...(wasOnlyRun && {
        enabled: false,
        ...(outcome.lastRunStatus === 'success' && { completedAt: finishedAt }),
      }),
    }
    const next = { ...automation, ...patch, updatedAt: finishedAt }
    await store.write(withAutomation(state, owner, next))
    if (next.storageScope === 'account') this.options.onAccountRunEnded?.(next, patch)
    return finishedAt
  }

  /**
   * Marks runs as failed if a crash has interrupted them, because other computers and "Run Now" would treat them as
   * still under way.
   */
  private async endInterruptedRuns(): Promise<void> {
    const { store } = this.context
    for (const [id, startedAt] of Object.entries(store.read().begunRuns ?? {})) {
      const automation = store.findVisibleToUser(id)
      if (!automation || Date.parse(automation.lastRunAt ?? '') !== Date.parse(startedAt)) continue
      if (isUnderWay(automation)) await this.noteEnd(id, { startedAt, owner: store.user }, closedDuringRun)
    }
  }
}

/** What a successful run couldn't do, in words for the user. Null if it has done everything. */
const shortfallOf = (result: unknown): string | null =>
  isObject(result) && typeof result.shortfall === 'string' ? result.shortfall : null
