import { vi } from 'vitest'
import { patienceMs } from '../script/patience'

/** Waits until the check holds, also on a busy machine. */
export const soon = (check: () => unknown) => vi.waitFor(check, { interval: 2, timeout: patienceMs })
