import { hostBridge } from '../../bridge'
import type { AccountUser } from './accountUser'
import { sessionStore } from './sessionStore'

/** Tells the host who is signed in, and with which token it may ask the account server. */
export async function syncSessionToMain(user: AccountUser | null): Promise<void> {
  try {
    if (!user?.id) await hostBridge?.auth.clearSessionUser()
    else {
      await hostBridge?.auth.syncSession({
        user: { id: user.id, email: user.email ?? null },
        accessToken: sessionStore.getAccessToken(),
      })
    }
  } catch (error) {
    console.warn('Failed to sync auth session to main process:', error)
  }
}

/** Whether somebody signs in whose collections aren't the ones that are shown. */
export function isDifferentUser(previous: unknown, next: unknown): boolean {
  return next != null && String(previous ?? '') !== String(next)
}
