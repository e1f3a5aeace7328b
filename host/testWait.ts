import { vi } from 'vitest'

/** Waits until the check holds, also on a busy machine. */
export const soon = (check: () => unknown) => vi.waitFor(check, { interval: 2, timeout: 10_000 })
