import { vi } from 'vitest'
import { patienceMs } from '../script/patience'

/** Repeats `check` until it no longer throws, and returns its result. A busy machine has enough time for it. */
export const soon = <T>(check: () => T | Promise<T>) =>
  vi.waitFor(check, { interval: 2, timeout: patienceMs })
