import { vi } from 'vitest'
import { stepTimeoutMs } from './stepTimeout'

/** Repeats a check until it no longer throws, and returns its result. A busy machine has enough time for it. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: stepTimeoutMs, interval: 5 })
