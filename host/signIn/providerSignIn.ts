import type { Desktop } from '../../platform/desktop'
import type { SignInProvider, SignInStart } from '../../shared/bridge/account'
import { shouldUseNativeMacOAuth } from '../desktop/storeBuild'
import { BrowserSignIn } from './browserSignIn'
import { MacNativeAuthService } from './macNativeAuthService'
import type { SignInCallbacks } from './signInCallbacks'
import {
  AUTH_CALLBACK_SCHEME,
  requireSignInProvider,
  extractAuthCallbackPayload,
  signInPageUrl,
} from './signInLinks'

export interface ProviderSignInOptions {
  accountServer: string
  /** The port on this computer to which the browser returns after the sign-in. */
  port: number
}

/** Signs in with Google or Apple. */
export class ProviderSignIn {
  private readonly browser: BrowserSignIn
  private readonly native: MacNativeAuthService

  constructor(
    private readonly desktop: Desktop,
    private readonly callbacks: SignInCallbacks,
    private readonly options: ProviderSignInOptions,
  ) {
    this.native = new MacNativeAuthService(desktop)
    this.browser = new BrowserSignIn({
      ...options,
      openExternal: (url) => desktop.openExternal(url),
      deliver: (payload) => callbacks.deliverResultAndShowWindow(payload),
    })
  }

  /**
   * Starts a sign-in, whose result `SignInCallbacks` sends to the page. Resolves when the browser is open or, in the
   * Mac App Store build, when the user has signed in.
   */
  async startOAuth(provider: unknown): Promise<SignInStart> {
    const known = requireSignInProvider(provider)
    return shouldUseNativeMacOAuth(this.desktop)
      ? this.signInWithMacSheet(known)
      : this.browser.openSignInPage(known)
  }

  private async signInWithMacSheet(provider: SignInProvider): Promise<SignInStart> {
    const page = signInPageUrl(
      this.options.accountServer,
      provider,
      `${AUTH_CALLBACK_SCHEME}://auth/callback`,
    )
    const signIn = provider === 'apple' ? this.native.signInWithApple : this.native.signInWithGoogle
    const result = await signIn.call(this.native, page, AUTH_CALLBACK_SCHEME, { ephemeral: true })
    this.callbacks.deliverResultAndShowWindow(extractAuthCallbackPayload(result.callbackUrl) ?? result)
    return { provider, mode: 'web-auth-session' }
  }
}
