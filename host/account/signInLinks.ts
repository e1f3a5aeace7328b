import type { AuthCallbackPayload, SignInProvider } from '../../shared/bridge/application'

/** The application's own scheme, under which sign-ins come back. */
export const AUTH_CALLBACK_SCHEME = 'orvella'
/** Links made for earlier versions still work. */
export const LEGACY_AUTH_CALLBACK_SCHEMES = ['orvella', 'kelvaro'] as const
/** Where the browser comes back to. The account server sends tokens to this port and to no other. */
export const OAUTH_CALLBACK_PORT = 17834
/** The provider's own wording goes to the log, never to the user. */
export const SIGN_IN_FAILED_MESSAGE = 'Something went wrong. Please try again later.'

export function extractAuthCallbackUrlFromArgv(argv: readonly string[]): string | null {
  for (const scheme of LEGACY_AUTH_CALLBACK_SCHEMES) {
    const url = argv.find((argument) => argument.startsWith(`${scheme}://`))
    if (url) return url
  }
  return null
}

export function checkProvider(provider: unknown): SignInProvider {
  if (provider === 'google' || provider === 'apple') return provider
  throw new Error(`Unsupported OAuth provider: ${String(provider)}`)
}

/** Where a provider's sign-in begins, and where it is to end. */
export function signInPage(accountServer: string, provider: SignInProvider, callback: string): string {
  return `${accountServer}/api/auth/${provider}?desktop=true&redirect_uri=${encodeURIComponent(callback)}`
}

/** Reads an address as a sign-in that comes back; null for any other. */
export function extractAuthCallbackPayload(address: unknown): AuthCallbackPayload | null {
  const callbackUrl = typeof address === 'string' ? address.trim() : ''
  if (!URL.canParse(callbackUrl)) return null
  const { protocol, host, pathname, searchParams, hash } = new URL(callbackUrl)
  const known = LEGACY_AUTH_CALLBACK_SCHEMES.some((scheme) => protocol === `${scheme}:`)
  if (!known || host !== 'auth' || pathname !== '/callback') return null

  const fragment = new URLSearchParams(hash.slice(1))
  const read = (name: string) => searchParams.get(name) || fragment.get(name) || null
  const errorCode = read('error')
  if (errorCode) logFailedSignIn(errorCode, read('error_description'))
  return {
    callbackUrl,
    provider: read('provider') as SignInProvider | null,
    accessToken: read('access_token'),
    refreshToken: read('refresh_token'),
    code: read('code'),
    state: read('state'),
    ...(errorCode && { error: SIGN_IN_FAILED_MESSAGE, errorCode }),
  }
}

/** The only two parameters of a callback that a log may show. */
export function logFailedSignIn(error: string, description: string | null): void {
  console.error('[SignIn] The provider reported a failure:', { error, description })
}
