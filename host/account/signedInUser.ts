import type { AccountClient } from './accountClient'

/** Thrown to stop work that was started for a user who has signed out since. */
export class SignedOutMeanwhile extends Error {
  constructor() {
    super('The user has signed out')
  }
}

/** The id of the signed-in user. Null if there is no access token, because the account can't be reached without one. */
export const userIdIfHasToken = (account: AccountClient): string | null =>
  account.hasAuthenticatedSession() ? (account.getSessionUser()?.id ?? null) : null

/** Call this before each request and each write, so that work for one user never changes the next user's data. */
export function assertStillSignedIn(account: AccountClient, userId: string): void {
  if (userIdIfHasToken(account) !== userId) throw new SignedOutMeanwhile()
}
