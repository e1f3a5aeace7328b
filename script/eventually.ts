import { vi } from 'vitest'
import { patienceMs } from './patience'

/** Repeats a check until it passes, for results that a browser or another process needs time for. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: patienceMs, interval: 20 })
