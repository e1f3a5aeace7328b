import { sessionStore } from './sessionStore'

/**
 * Call at the start of work that has several steps and belongs to the current user. The returned function waits for a
 * step, and throws if the user has signed out meanwhile. So the next steps never run with another user's token.
 */
export function createSignOutGuard({ sessionSignal } = sessionStore): <Result>(
  step: Promise<Result>,
) => Promise<Result> {
  return async (step) => {
    try {
      return await step
    } finally {
      sessionSignal.throwIfAborted()
    }
  }
}
