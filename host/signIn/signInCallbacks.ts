import type { Desktop } from '../../platform/desktop'
import type { AuthCallbackPayload } from '../../shared/bridge/account'
import type { Pushes } from '../window/pushes'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { HostWindows } from '../window/hostWindows'
import { bringForward } from '../desktop/applicationWindows'
import { extractAuthCallbackPayload, findOrvellaLinkIn } from './signInLinks'

/**
 * Passes the result of a sign-in on to the page. The user has signed in with Google, with Apple, or with the link in a
 * confirmation mail.
 */
export class SignInCallbacks {
  /** The latest sign-in result. Null once the page has used it, or once a user has signed in. */
  private pendingAuthCallbackPayload: AuthCallbackPayload | null = null
  private asking = false

  constructor(
    private readonly desktop: Desktop,
    private readonly windows: HostWindows,
    private readonly pushes: Pushes,
  ) {}

  /** The result of the last sign-in, even if it was delivered. Null after `forgetLastResult`. */
  getLastResult(): AuthCallbackPayload | null {
    return this.pendingAuthCallbackPayload
  }

  forgetLastResult(): void {
    this.pendingAuthCallbackPayload = null
  }

  /**
   * Sends a sign-in's result to the page, and brings the window to the front. The result is also kept until the page
   * has used it, because the sign-in screen may not be open yet.
   */
  deliverResultAndShowWindow(payload: AuthCallbackPayload): void {
    this.pendingAuthCallbackPayload = payload
    const window = this.windows.mainOrOnboardingWindow()
    if (!window || window.destroyed) return
    // A closed window doesn't need the event: it gets a new page when it opens, and that page asks for the result.
    if (window.visible && window.loaded) this.pushes.toMainOrOnboardingWindow('auth.onOAuthCallback', payload)
    bringForward(window)
  }

  /**
   * If the command line has a sign-in link, asks the user whether to sign in. Windows and Linux open a link by
   * launching Orvella again with it.
   */
  askAboutSignInLinkIn(argv: readonly string[]): void {
    const url = findOrvellaLinkIn(argv)
    if (url) this.handleIncomingAuthCallbackUrl(url)
  }

  /** If the address is a sign-in link, asks the user whether to sign in. Ignores all other addresses. */
  handleIncomingAuthCallbackUrl(url: string): void {
    const payload = extractAuthCallbackPayload(url)
    if (!payload) return
    void this.askAndDeliver(payload).catch((error: unknown) =>
      console.error('[SignIn] Could not ask about a sign-in link:', error),
    )
  }

  /**
   * Asks the user whether to sign in with a link. Sign-ins that are started in Orvella don't return through a link. So
   * the link comes from a confirmation mail, or from a malicious website that wants to sign the user in to the
   * attacker's account.
   */
  private async askAndDeliver(payload: AuthCallbackPayload): Promise<void> {
    if (this.asking) return
    this.asking = true
    try {
      await this.windows.opened
      const { response } = await this.desktop.showMessageBox(
        {
          type: 'question',
          message: 'Sign in to Orvella with this link?',
          detail: 'Continue only if you have just opened it yourself.',
          buttons: ['Cancel', 'Sign In'],
          defaultId: 0,
          cancelId: 0,
          icon: getDialogIcon(this.desktop),
        },
        this.windows.mainOrOnboardingWindow(),
      )
      if (response === 1) this.deliverResultAndShowWindow(payload)
    } finally {
      this.asking = false
    }
  }
}
