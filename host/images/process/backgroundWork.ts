import { AsyncLocalStorage } from 'node:async_hooks'

const background = new AsyncLocalStorage<true>()

/**
 * Runs `work`, for example an automation at night. Its pictures are processed after those that a user is waiting for.
 */
export const withBackgroundPriority = <T>(work: () => T): T => background.run(true, work)

/** Whether the caller was started by `withBackgroundPriority`. */
export const isBackgroundWork = (): boolean => background.getStore() === true
