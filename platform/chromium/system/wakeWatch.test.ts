/*
 * Simulates sleep by moving a hand-set clock further than the fake timers.
 */
import { expect, it, vi } from 'vitest'
import { watchForWake } from './wakeWatch'

it('watchForWake notices a computer that has slept, but not one that is busy', () => {
  vi.useFakeTimers()
  let clock = 0
  const woken = vi.fn()
  const stop = watchForWake(woken, { tickMs: 5000, sleptMs: 15_000, now: () => clock })
  // Only 3,600,000 exceeds tickMs + sleptMs = 20,000; the last 5000 checks that one sleep isn't
  // reported twice.
  for (const passed of [5000, 12_000, 3_600_000, 5000]) {
    clock += passed
    vi.advanceTimersByTime(5000)
  }
  expect(woken).toHaveBeenCalledOnce()
  stop()
  vi.useRealTimers()
})
