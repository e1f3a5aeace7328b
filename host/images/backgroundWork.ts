import { AsyncLocalStorage } from 'node:async_hooks'

const background = new AsyncLocalStorage<true>()

/**
 * Runs background work, such as an automation at night. Pictures that a user waits for are made before the pictures of
 * this work.
 */
export const runInBackground = <T>(work: () => T): T => background.run(true, work)

/** Whether the caller was started by `runInBackground`. */
export const isInBackground = (): boolean => background.getStore() === true
