import type { Automation } from '../../../shared/bridge/automations'
import { nextCronTime } from './cronTimes'
import { LONGEST_DELAY_MS } from './runConditions'

/**
 * The time and the timers of the scheduler. Tests replace them, so that they needn't wait for the time of an
 * automation.
 */
export interface Clock {
  now(): number
  /** Calls `callback` after `ms` milliseconds. Returns a function that cancels the timer. */
  wait(ms: number, callback: () => void): () => void
}

export const realClock: Clock = {
  now: () => Date.now(),
  wait(ms, callback) {
    const timer = setTimeout(callback, ms)
    return () => clearTimeout(timer)
  },
}

/** A clock for the simulated home, in which testers can change the time of day. Its timers still wait in real time. */
export const simulatedTimeWithRealTimers = ({ now }: { now(): number }): Clock => ({ ...realClock, now })

/** The longest time that `setTimeout` can wait. */
const MAX_TIMEOUT_MS = 2_147_483_647
const MINUTE_MS = 60_000

const timing = ['runType', 'oneTimeAt', 'cronExpression', 'timezone'] as const

export interface AutomationTimer {
  automation: Automation
  /** The time of the next run in milliseconds. Null if there is none. */
  due: number | null
  cancel(): void
}

/** The timers of all automations that run at planned times. */
export class AutomationTimers {
  private readonly armed = new Map<string, AutomationTimer>()

  constructor(
    private readonly clock: Clock,
    private readonly fire: (automation: Automation, due: number) => void,
  ) {}

  get ids(): string[] {
    return [...this.armed.keys()]
  }

  /**
   * Starts an automation's timer. Pass the timer that it replaces: if the automation's timing hasn't changed, the time
   * of the next run is kept. So a timer that is replaced at exactly that time neither skips nor repeats the run. A new
   * timer of a recurring automation is for its first run later than `after`, which may lie in the past.
   */
  start(automation: Automation, stoppedTimer?: AutomationTimer, after = this.clock.now()): void {
    const isKept =
      stoppedTimer && timing.every((field) => stoppedTimer.automation[field] === automation[field])
    const due = isKept ? stoppedTimer.due : this.nextTimeOf(automation, after)
    this.wait({ automation, due, cancel: () => {} })
  }

  /** Stops an automation's timer and returns it, if there is one. */
  stop(id: string): AutomationTimer | undefined {
    const timer = this.armed.get(id)
    timer?.cancel()
    this.armed.delete(id)
    return timer
  }

  /**
   * Restarts all timers, because they may stop while the computer sleeps. If the clock was set back, the next runs of
   * recurring automations would be too late, so their times are computed again.
   */
  restartAll({ isClockSetBack = false } = {}): void {
    // Sorted, so that automations that were missed run in the order of their planned times.
    const entries = [...this.armed.values()].sort((one, other) => (one.due ?? 0) - (other.due ?? 0))
    for (const entry of entries) {
      entry.cancel()
      this.wait(isClockSetBack ? { ...entry, due: this.nextTimeOf(entry.automation) } : entry)
    }
  }

  private wait(entry: AutomationTimer): void {
    const { automation, due } = entry
    this.armed.set(automation.id, entry)
    if (due === null) return
    const remaining = Math.max(0, due - this.clock.now())
    entry.cancel = this.clock.wait(Math.min(remaining, MAX_TIMEOUT_MS), () => {
      // The planned time may be further away than one timer can wait, and timers may fire a little early. So this waits
      // for the rest of the time. A run that began before its planned time wouldn't count as the planned run.
      if (this.clock.now() < due) this.wait(entry)
      else this.onDue(automation, due)
    })
  }

  private onDue(automation: Automation, due: number): void {
    if (automation.runType === 'one-time') {
      this.armed.delete(automation.id)
      return this.fire(automation, due)
    }
    const now = this.clock.now()
    const earliest = now - LONGEST_DELAY_MS
    const isTooLate = due < earliest
    // If the computer slept for long, this run is skipped. A later one that was due in the last few minutes still
    // happens.
    this.wait({ automation, due: this.nextTimeOf(automation, isTooLate ? earliest : now), cancel: () => {} })
    if (!isTooLate) this.fire(automation, due)
  }

  private nextTimeOf(
    { runType, oneTimeAt, cronExpression, timezone }: Automation,
    after = this.clock.now(),
  ): number | null {
    return runType === 'one-time'
      ? Date.parse(oneTimeAt ?? '')
      : nextCronTime(cronExpression, timezone, after)
  }
}

/**
 * Calls `callback` each minute, with the number of milliseconds by which the clock was changed since the last call. The
 * time that the computer slept counts as such a change. Returns a function that stops the calls.
 */
export function everyMinute(clock: Clock, callback: (clockChangeMs: number) => void): () => void {
  let cancel = () => {}
  const next = () => {
    const end = clock.now() + MINUTE_MS
    cancel = clock.wait(MINUTE_MS, () => {
      next()
      callback(clock.now() - end)
    })
  }
  next()
  return () => cancel()
}
