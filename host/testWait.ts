import { vi } from 'vitest'
import { stepTimeoutMs } from '../script/stepTimeout'

/**
 * Repeats `check` until it no longer throws, and returns its result. The time limit is long enough for a busy machine.
 */
export const soon = <T>(check: () => T | Promise<T>) =>
  vi.waitFor(check, { interval: 2, timeout: stepTimeoutMs })
