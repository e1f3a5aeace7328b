import type { Desktop } from '../../platform/desktop'
import type { AuthCallbackPayload } from '../../shared/bridge/application'
import type { Pushes } from '../bridge/pushes'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { HostWindows } from '../desktop/hostWindows'
import { bringForward } from '../desktop/windows'
import { extractAuthCallbackPayload } from './signInLinks'

/** Brings what a provider's sign-in has come to before the user. */
export class SignInCallbacks {
  /** The newest result that no listener has taken yet. */
  private pendingAuthCallbackPayload: AuthCallbackPayload | null = null
  private asking = false

  constructor(
    private readonly desktop: Desktop,
    private readonly windows: HostWindows,
    private readonly pushes: Pushes,
  ) {}

  getPending(): AuthCallbackPayload | null {
    return this.pendingAuthCallbackPayload
  }

  forgetPending(): void {
    this.pendingAuthCallbackPayload = null
  }

  /** It stays pending after the push too: the user may have left the sign-in screen. */
  queueAuthCallbackPayload(payload: AuthCallbackPayload): void {
    this.pendingAuthCallbackPayload = payload
    const window = this.windows.getActiveWindow()
    if (!window || window.destroyed || !window.loaded) return
    this.pushes.toActiveWindow('auth.onOAuthCallback', payload)
    bringForward(window)
  }

  /** Answers whether the address was a sign-in that comes back. */
  handleIncomingAuthCallbackUrl(url: string): boolean {
    const payload = extractAuthCallbackPayload(url)
    if (!payload) return false
    void this.askAndQueue(payload).catch((error: unknown) =>
      console.error('[SignIn] Could not ask about a sign-in link:', error),
    )
    return true
  }

  /**
   * No sign-in that was started here ends on a link: it is from a confirmation mail, or from a stranger's page
   * that would sign the user in to the stranger's account.
   */
  private async askAndQueue(payload: AuthCallbackPayload): Promise<void> {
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
        this.windows.getActiveWindow(),
      )
      if (response === 1) this.queueAuthCallbackPayload(payload)
    } finally {
      this.asking = false
    }
  }
}
