import type { Schedule } from '../../shared/bridge/automations'
import { nextTime } from './cronTimes'

/** What the scheduler goes by, so that a day can pass in minutes. */
export interface Clock {
  now(): number
  /** Answers how to call it off. */
  wait(ms: number, then: () => void): () => void
}

export const realClock: Clock = {
  now: () => Date.now(),
  wait(ms, then) {
    const timer = setTimeout(then, ms)
    return () => clearTimeout(timer)
  },
}

/** Waits by the real time, and tells that of a simulated home. */
export const homeClock = ({ now }: { now(): number }): Clock => ({ ...realClock, now })

/** The longest wait that timers take. */
const MAX_TIMEOUT_MS = 2_147_483_647
/** A recurring time that is further past was slept through. */
const GRACE_MS = 60_000
const MINUTE_MS = 60_000

export interface Timing {
  kind: 'recurring' | 'one-time'
  /** The moment of its next run; null when there is none. */
  due: number | null
  cron: string
  timezone: string
}

interface Armed extends Timing {
  schedule: Schedule
  callOff(): void
}

/** The waits of all armed automations. A time is reckoned from the one before it, since timers may fire early. */
export class ScheduleTimers {
  private readonly armed = new Map<string, Armed>()

  constructor(
    private readonly clock: Clock,
    private readonly fire: (schedule: Schedule, kind: Timing['kind'], due: number) => void,
  ) {}

  get ids(): string[] {
    return [...this.armed.keys()]
  }

  has(id: string): boolean {
    return this.armed.has(id)
  }

  /** `earlier`: what it waited for until now. A restart in the second of a run neither loses nor doubles it. */
  arm(schedule: Schedule, earlier?: Timing): void {
    const { runType, oneTimeAt, cronExpression: cron, timezone } = schedule
    const kind = runType === 'one-time' ? 'one-time' : 'recurring'
    const isSame = earlier?.kind === 'recurring' && earlier.cron === cron && earlier.timezone === timezone
    const due =
      kind === 'one-time'
        ? Date.parse(oneTimeAt ?? '')
        : isSame
          ? earlier.due
          : nextTime(cron, timezone, this.clock.now())
    this.wait({ schedule, kind, due, cron, timezone, callOff: () => {} })
  }

  disarm(id: string): boolean {
    this.armed.get(id)?.callOff()
    return this.armed.delete(id)
  }

  timingOf(id: string): Timing | undefined {
    return this.armed.get(id)
  }

  /**
   * After a sleep, or when the clock was set: timers may have stood still. When the clock was set back, the next
   * times of recurring automations are too late.
   */
  measureAnew({ isSetBack = false } = {}): void {
    for (const entry of [...this.armed.values()]) {
      entry.callOff()
      const { kind, cron, timezone } = entry
      const isLate = isSetBack && kind === 'recurring'
      this.wait(isLate ? { ...entry, due: nextTime(cron, timezone, this.clock.now()) } : entry)
    }
  }

  private wait(entry: Armed): void {
    const { id } = entry.schedule
    this.armed.set(id, entry)
    if (entry.due === null) return
    const remaining = Math.max(0, entry.due - this.clock.now())
    entry.callOff = this.clock.wait(Math.min(remaining, MAX_TIMEOUT_MS), () => {
      if (remaining > MAX_TIMEOUT_MS) this.wait(entry)
      else this.reach(entry, entry.due!)
    })
  }

  private reach(entry: Armed, due: number): void {
    const now = this.clock.now()
    if (entry.kind === 'one-time') this.armed.delete(entry.schedule.id)
    else this.wait({ ...entry, due: nextTime(entry.cron, entry.timezone, Math.max(due, now)) })
    if (entry.kind === 'one-time' || now - due <= GRACE_MS) this.fire(entry.schedule, entry.kind, due)
  }
}

export const isMissed = (due: number, now: number) => now - due > GRACE_MS

/** Calls back each minute, with how far the clock was set meanwhile. Answers how to end it. */
export function everyMinute(clock: Clock, then: (setBy: number) => void): () => void {
  let callOff = () => {}
  const next = () => {
    const end = clock.now() + MINUTE_MS
    callOff = clock.wait(MINUTE_MS, () => {
      next()
      then(clock.now() - end)
    })
  }
  next()
  return () => callOff()
}
