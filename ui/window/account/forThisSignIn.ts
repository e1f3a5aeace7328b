import { sessionStore } from './sessionStore'

/**
 * For work of several steps that belongs to the current user. The returned function waits for a step and throws if the
 * user has signed out meanwhile, so that the next steps don't run with another user's token.
 */
export function forThisSignIn({ signIn } = sessionStore): <Result>(step: Promise<Result>) => Promise<Result> {
  return async (step) => {
    try {
      return await step
    } finally {
      signIn.throwIfAborted()
    }
  }
}
