import type { AuthCallbackPayload, SignInProvider } from '../../shared/bridge/account'

/**
 * The application's own URL scheme, for links in confirmation mails and for the system's sign-in sheet on macOS. Only
 * builds for app stores will be able to open such links.
 */
export const AUTH_CALLBACK_SCHEME = 'orvella'
/** The URL schemes of the sign-in links that Orvella accepts. Earlier versions used `kelvaro`. */
const LEGACY_AUTH_CALLBACK_SCHEMES = ['orvella', 'kelvaro'] as const
/** The port on this computer to which the browser returns after a sign-in. The account server allows no other. */
export const OAUTH_CALLBACK_PORT = 17834
/** The user sees this text instead of the provider's own error message, which only goes to the log. */
export const SIGN_IN_FAILED_MESSAGE = 'Something went wrong. Please try again later.'

export function findOrvellaLinkIn(argv: readonly string[]): string | null {
  for (const scheme of LEGACY_AUTH_CALLBACK_SCHEMES) {
    const url = argv.find((argument) => argument.startsWith(`${scheme}://`))
    if (url) return url
  }
  return null
}

export function requireSignInProvider(provider: unknown): SignInProvider {
  if (provider === 'google' || provider === 'apple') return provider
  throw new Error(`Unsupported OAuth provider: ${String(provider)}`)
}

/** The address of a provider's sign-in page, which returns to `callback` at the end. */
export function signInPageUrl(accountServer: string, provider: SignInProvider, callback: string): string {
  return `${accountServer}/api/auth/${provider}?desktop=true&redirect_uri=${encodeURIComponent(callback)}`
}

/** Parses the callback address of a sign-in, and logs the error that it may contain. Null for any other address. */
export function extractAuthCallbackPayload(address: unknown): AuthCallbackPayload | null {
  const callbackUrl = typeof address === 'string' ? address.trim() : ''
  if (!URL.canParse(callbackUrl)) return null
  const { protocol, host, pathname, searchParams, hash } = new URL(callbackUrl)
  const known = LEGACY_AUTH_CALLBACK_SCHEMES.some((scheme) => protocol === `${scheme}:`)
  if (!known || host !== 'auth' || pathname !== '/callback') return null

  const fragment = new URLSearchParams(hash.slice(1))
  const readParameter = (name: string) => searchParams.get(name) || fragment.get(name) || null
  const errorCode = readParameter('error')
  if (errorCode) logFailedSignIn(errorCode, readParameter('error_description'))
  return {
    callbackUrl,
    provider: readParameter('provider') as SignInProvider | null,
    accessToken: readParameter('access_token'),
    refreshToken: readParameter('refresh_token'),
    code: readParameter('code'),
    state: readParameter('state'),
    ...(errorCode && { error: SIGN_IN_FAILED_MESSAGE, errorCode }),
  }
}

/** Logs only the error and its description, because other parameters of the callback contain tokens. */
export function logFailedSignIn(error: string, description: string | null): void {
  console.error('[SignIn] The provider reported a failure:', { error, description })
}
