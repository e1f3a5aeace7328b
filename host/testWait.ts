import { vi } from 'vitest'
import { patienceMs } from '../script/patience'

/** Repeats `check` until it no longer throws. The time limit is long enough for a busy machine. */
export const soon = (check: () => unknown) => vi.waitFor(check, { interval: 2, timeout: patienceMs })
