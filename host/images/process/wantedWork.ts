import { AsyncLocalStorage } from 'node:async_hooks'

const storedCheck = new AsyncLocalStorage<() => boolean>()

/**
 * Runs `work`, which makes pictures. Calls `isWanted` before each picture, and skips the picture if `isWanted` returns
 * false.
 */
export const runWhileWanted = <T>(isWanted: () => boolean, work: () => T): T =>
  storedCheck.run(isWanted, work)

/** Throws if the caller runs inside `runWhileWanted`, and `isWanted` returns false now. */
export function assertStillWanted(): void {
  if (storedCheck.getStore()?.() === false) throw new Error('Nobody waits for this picture any more')
}
