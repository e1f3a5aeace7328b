import type { Host } from '../host'
import { AUTH_CALLBACK_SCHEME } from './signInLinks'

/**
 * On macOS, makes Orvella the application that opens `orvella://` links, which only works in builds for app stores.
 * Does nothing on Windows and Linux, because an installer has to do it there.
 */
export function registerAuthProtocolClient({ desktop }: Pick<Host, 'desktop'>): void {
  if (desktop.platform !== 'darwin') return
  if (!desktop.registerUrlSchemeIfInstalled(AUTH_CALLBACK_SCHEME)) {
    console.warn(`[SignIn] The system didn't take Orvella for "${AUTH_CALLBACK_SCHEME}" links`)
  }
}
