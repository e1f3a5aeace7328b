/** Types for sign-in, the saved session, and requests to the account server. */

export type SignInProvider = 'google' | 'apple'

export type SignInStart = { provider: SignInProvider; mode: 'web-auth-session' } | { port: number }

/**
 * The result of a sign-in with Google or Apple, or with the link in a confirmation mail. Which fields it contains
 * depends on the kind of sign-in.
 */
export interface AuthCallbackPayload {
  callbackUrl?: string
  provider?: SignInProvider | null
  accessToken?: string | null
  refreshToken?: string | null
  code?: string | null
  state?: string | null
  /** A message for the user, and the provider's own code for the failure. Both are missing after a success. */
  error?: string
  errorCode?: string
  [field: string]: unknown
}

/** The account server's record of the user, with all its fields. */
export interface AccountUser {
  id: string
  email?: string | null
  [field: string]: unknown
}

export interface SessionSync {
  user: AccountUser | null
  accessToken?: string | null
}

/** A request of the page to the account server. */
export interface AccountServerRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** The path with its query. */
  path: string
  /** The `Authorization` header. An empty text sends none. */
  authorization: string
  body?: unknown
}

export interface SessionToSave {
  accessToken?: string | null
  refreshToken: string
  user?: AccountUser | null
  savedAt?: number
}

export interface SavedSession {
  accessToken: string | null
  refreshToken: string
  user: AccountUser | null
  savedAt: number
}

/** Replaces the saved session after a sign-out, so that an older copy of the session doesn't sign the user in again. */
export interface SignedOutMarker {
  signedOutAt: number
}

export type SynchronousFailure = { ok: false; error: string }
export type SavedSessionAnswer =
  { ok: true; session: SavedSession | SignedOutMarker | null } | SynchronousFailure
export type SynchronousResult = { ok: true } | SynchronousFailure
