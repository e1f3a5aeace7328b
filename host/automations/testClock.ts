import type { Clock } from './scheduleTimers'

/** A clock that a test moves. Waits end in their order, each at its own moment. */
export class TestClock implements Clock {
  private waits: { end: number; then: () => void }[] = []
  private time: number

  constructor(start: string) {
    this.time = Date.parse(start)
  }

  now = () => this.time

  wait(ms: number, then: () => void) {
    const entry = { end: this.time + ms, then }
    this.waits.push(entry)
    return () => {
      this.waits = this.waits.filter((other) => other !== entry)
    }
  }

  async to(moment: string): Promise<void> {
    const end = Date.parse(moment)
    for (;;) {
      const next = this.waits.filter((entry) => entry.end <= end).sort((a, b) => a.end - b.end)[0]
      if (!next) break
      this.time = Math.max(this.time, next.end)
      this.waits.splice(this.waits.indexOf(next), 1)
      next.then()
      await settled()
    }
    this.time = end
  }

  /** Timers stand still meanwhile. An earlier moment sets the clock back. */
  sleepUntil(moment: string): void {
    const slept = Date.parse(moment) - this.time
    this.time += slept
    this.waits.forEach((entry) => (entry.end += slept))
  }
}

const settled = () => new Promise((resolve) => setImmediate(resolve))
