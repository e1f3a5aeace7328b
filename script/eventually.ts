import { vi } from 'vitest'
import { stepTimeoutMs } from './stepTimeout'

/**
 * Repeats a check until it no longer throws, and returns its result. Gives up only after minutes, because tests can be
 * slow on a busy machine.
 */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: stepTimeoutMs, interval: 5 })
