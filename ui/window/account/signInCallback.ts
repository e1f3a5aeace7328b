import type { AuthCallbackPayload, SignInProvider } from '../../../shared/bridge/account'
import type { SessionResponse } from './accountUser'

/**
 * The result of a sign-in with Google, with Apple or with the link in a confirmation mail: a callback address, tokens,
 * a session, or Apple's own data.
 */
export type SignInResult = AuthCallbackPayload &
  Omit<SessionResponse, 'user'> & {
    authorizationCode?: string | null
    identityToken?: string | null
    /** The account's user record if the result contains a session. Otherwise, the id that Apple has given the user. */
    user?: SessionResponse['user'] | string
    email?: string | null
    givenName?: string | null
    familyName?: string | null
  }

/**
 * Parses the address that the browser opens at the end of a sign-in. Its values can follow "?" or "#". If the sign-in
 * has failed, the result has an `error`. Throws only if the address is invalid.
 */
export function parseOAuthCallbackUrl(address: string): AuthCallbackPayload {
  // For an invalid address, `new URL` throws an error that contains the whole address with its tokens. So the address
  // is checked first.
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
