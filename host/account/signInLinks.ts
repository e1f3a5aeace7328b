/** The application's own scheme, under which sign-ins come back. */
export const AUTH_CALLBACK_SCHEME = 'orvella'
/** Links made for earlier versions still work. */
export const LEGACY_AUTH_CALLBACK_SCHEMES = ['orvella', 'kelvaro'] as const
/** The provider's own wording goes to the log, never to the user. */
export const SIGN_IN_FAILED_MESSAGE = 'Something went wrong. Please try again later.'

export function extractAuthCallbackUrlFromArgv(argv: readonly string[]): string | null {
  for (const scheme of LEGACY_AUTH_CALLBACK_SCHEMES) {
    const url = argv.find((argument) => argument.startsWith(`${scheme}://`))
    if (url) return url
  }
  return null
}
