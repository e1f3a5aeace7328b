import { AsyncLocalStorage } from 'node:async_hooks'

const storedCheck = new AsyncLocalStorage<() => boolean>()

/** Runs `work`. If `isWanted` returns false when the turn of one of its pictures comes, that picture isn't made. */
export const runWhileWanted = <T>(isWanted: () => boolean, work: () => T): T =>
  storedCheck.run(isWanted, work)

/** Throws if the caller runs inside `runWhileWanted`, and `isWanted` returns false now. */
export function assertStillWanted(): void {
  if (storedCheck.getStore()?.() === false) throw new Error('Nobody waits for this picture any more')
}
