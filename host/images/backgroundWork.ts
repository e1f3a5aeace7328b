import { AsyncLocalStorage } from 'node:async_hooks'

const background = new AsyncLocalStorage<true>()

/**
 * Runs work for which nobody is waiting, such as an automation at night. All pictures that it needs are worked on after
 * those of a person who waits.
 */
export const runInBackground = <T>(work: () => T): T => background.run(true, work)

/** Whether the caller was started by `runInBackground`. */
export const isInBackground = (): boolean => background.getStore() === true
