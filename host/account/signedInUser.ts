import type { AccountCloudSyncService } from './accountCloudSyncService'

/** The user that some work began with has signed out. */
export class SignedOutMeanwhile extends Error {
  constructor() {
    super('The user has signed out')
  }
}

/** Whose account can be asked now; null without a token. */
export const signedInUser = (account: AccountCloudSyncService): string | null =>
  account.hasAuthenticatedSession() ? (account.getSessionUser()?.id ?? null) : null

/** Before each request and each write: work that began with one user never reaches the next. */
export function assertStillSignedIn(account: AccountCloudSyncService, userId: string): void {
  if (signedInUser(account) !== userId) throw new SignedOutMeanwhile()
}
