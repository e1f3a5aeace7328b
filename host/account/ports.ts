import type { RunMetadata } from '../automations/schedulerPort'

/** What the rest of the host asks of the account client. */
export interface AccountPort {
  /** A user with a token, not only one who was signed in at the last start. */
  hasAuthenticatedSession(): boolean
  updateAutomationRuntime(id: string, patch: RunMetadata): Promise<unknown>
}

/** What the rest of the host asks of signing in. */
export interface SignInPort {
  /** Answers whether the address was a sign-in coming back. */
  handleIncomingAuthCallbackUrl(url: string): boolean
}

export const accountStandIn: AccountPort = {
  hasAuthenticatedSession: () => false,
  updateAutomationRuntime: () => Promise.reject(new Error('There is no account client yet')),
}

export const signInStandIn: SignInPort = { handleIncomingAuthCallbackUrl: () => false }
