import type { Clock } from './automationTimers'

/** A clock for tests. When its time advances, each timer fires at its own time, in the right order. */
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

  async advanceTo(moment: string): Promise<void> {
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

  /** Changes the time without any callback, as when the computer sleeps. An earlier time sets the clock back. */
  simulateSleepUntil(moment: string): void {
    const slept = Date.parse(moment) - this.time
    this.time += slept
    this.waits.forEach((entry) => (entry.end += slept))
  }
}

/** Waits until all pending promise callbacks have run. */
export const settled = () => new Promise((resolve) => setImmediate(resolve))
