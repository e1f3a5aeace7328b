import { vi } from 'vitest'
import { stepTimeoutMs } from './stepTimeout'

/** Repeats a check until it passes, for results that a browser or another process needs time for. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: stepTimeoutMs, interval: 20 })
