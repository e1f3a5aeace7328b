import toast from 'react-hot-toast'
import { Button } from '../parts/Button'
import { MessageButtons } from '../parts/MessageButtons'
import type { AccountUser } from '../window/account/accountUser'

/**
 * The name of the event that makes the window open the sign-in screen. The "Sign In" button in the message of
 * `showSessionEndedMessage` fires it.
 */
export const signInWantedEvent = 'auth:sign-in-wanted'

/** Says that the account has ended the session. The message stays until the returned function is called. */
export function showSessionEndedMessage({ email }: AccountUser, onSignOut: () => void): () => void {
  const id = toast(
    <>
      <p>
        Your account has ended the session. Sign in again{email ? ` as ${email}` : ''} to see your
        collections.
      </p>
      <MessageButtons>
        <Button small variant="quiet" onClick={onSignOut}>
          Sign Out
        </Button>
        <Button small variant="primary" onClick={() => window.dispatchEvent(new Event(signInWantedEvent))}>
          Sign In
        </Button>
      </MessageButtons>
    </>,
    { id: 'session-ended', duration: Infinity },
  )
  return () => toast.dismiss(id)
}
