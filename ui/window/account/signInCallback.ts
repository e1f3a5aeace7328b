import type { AuthCallbackPayload, SignInProvider } from '../../../shared/bridge/application'
import type { SessionResponse } from './accountUser'

/** What a sign-in with Google or Apple can come back as: an address, tokens, a session, or Apple's own result. */
export type SignInResult = AuthCallbackPayload &
  Omit<SessionResponse, 'user'> & {
    authorizationCode?: string | null
    identityToken?: string | null
    /** The account's record beside a session; Apple's id of the user otherwise. */
    user?: SessionResponse['user'] | string
    email?: string | null
    givenName?: string | null
    familyName?: string | null
  }

/** Reads the address to which a provider has sent the user back. Values may stand behind "?" or behind "#". */
export function parseOAuthCallbackUrl(address: string): AuthCallbackPayload {
  // The browser's own error could quote the address, and there are tokens in it.
  if (!URL.canParse(address)) throw new Error("The answer to the sign-in can't be read.")
  const { searchParams, hash } = new URL(address)
  const fragment = new URLSearchParams(hash.slice(1))
  const read = (name: string) => searchParams.get(name) || fragment.get(name) || null
  const error = read('error')
  return {
    provider: read('provider') as SignInProvider | null,
    accessToken: read('access_token'),
    refreshToken: read('refresh_token'),
    code: read('code'),
    state: read('state'),
    ...(error && { error: read('error_description') ?? error, errorCode: error }),
  }
}
