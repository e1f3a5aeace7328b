import { sessionStore } from './sessionStore'

/**
 * Long work of several steps belongs to the user for whom it began. The answered function waits for a step, and
 * fails once that user has signed out: nothing more may be changed then, least of all with the next user's token.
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
