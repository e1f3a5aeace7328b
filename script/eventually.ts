import { vi } from 'vitest'
import { driverLimitMs } from '../platform/chromium/testDesktop'

/** For what a browser or another process does in its own time, also on a machine that is busy. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: driverLimitMs, interval: 20 })
