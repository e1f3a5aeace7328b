import { vi } from 'vitest'
import { patienceMs } from './patience'

/** For what a browser or another process does in its own time, also on a machine that is busy. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: patienceMs, interval: 20 })
