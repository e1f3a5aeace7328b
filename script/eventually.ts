import { vi } from 'vitest'
import { stepTimeoutMs } from './stepTimeout'

/** Repeats a check until it passes. For results that depend on a browser or on another process. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: stepTimeoutMs, interval: 20 })
