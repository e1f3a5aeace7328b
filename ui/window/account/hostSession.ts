import { hostBridge } from '../../bridge'
import type { AccountUser } from './accountUser'
import { sessionStore } from './sessionStore'

/** How long `syncSessionToHost` waits for the host, in milliseconds. Tests set a shorter time. */
export const hostAnswerLimit = { ms: 3000 }

/**
 * Tells the host who is signed in, and gives it the access token. The host answers when it has synced the user's TVs,
 * automations and walls with the account. If that takes too long, this function returns earlier, and `onLateAnswer` is
 * called when the host answers.
 */
export async function syncSessionToHost(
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
    if (!user?.id) await hostBridge.auth.clearSessionUser()
    else {
      await hostBridge.auth.syncSession({
        user: { id: user.id, email: user.email ?? null },
        accessToken: sessionStore.getAccessToken(),
      })
    }
  } catch (error) {
    console.warn('Failed to sync auth session to main process:', error)
  }
}

/**
 * True if a user is signed in now who wasn't signed in before. False after a sign-out. Pass undefined as `previousId`
 * if nobody was signed in before.
 */
export function hasUserSignedInOrSwitched(previousId: unknown, currentId: unknown): boolean {
  return currentId != null && String(previousId ?? '') !== String(currentId)
}
