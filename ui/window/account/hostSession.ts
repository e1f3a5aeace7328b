import { hostBridge } from '../../bridge'
import type { AccountUser } from './accountUser'
import { sessionStore } from './sessionStore'

/** In milliseconds. Tests wait less. */
export const hostAnswerLimit = { ms: 3000 }

/**
 * Tells the host who is signed in, and with which token it may ask the account server. The host answers once it has
 * read the user's TVs there. When the account server keeps it waiting, this ends earlier, and `onLateAnswer` is called
 * once the TVs are there.
 */
export async function syncSessionToMain(
  user: AccountUser | null,
  onLateAnswer: () => unknown,
): Promise<void> {
  let isWaiting = true
  const answer = tellHost(user).then(() => {
    if (!isWaiting) onLateAnswer()
  })
  await Promise.race([answer, new Promise((resolve) => setTimeout(resolve, hostAnswerLimit.ms))])
  isWaiting = false
}

async function tellHost(user: AccountUser | null): Promise<void> {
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
