import { ACCOUNT_OUT_OF_REACH_MESSAGE } from '../serverAnswers'
import { sentenceForError } from '../errorSentences'
import { messageOf } from '../messageOf'

/**
 * Replaces the errors of some requests by messages for the user. The errors are recognised by their text and not by
 * codes, because automations store only the text of a failure.
 */

interface Rewording {
  /** If an error's text contains the phrase, the user gets the message. The first matching phrase counts. */
  phrases: [phrase: string, message: string][]
  fallback: string
}

const scheduler: Rewording = {
  phrases: [
    // The user has removed the picture from its collection, or the library's drive is disconnected.
    [
      'The scheduled artwork file is missing',
      "The picture's file can't be found. Choose another picture, or connect the drive that it is on.",
    ],
    ['Set a primary TV before running automations', 'Choose a primary TV before running this automation.'],
    ['fetch failed', ACCOUNT_OUT_OF_REACH_MESSAGE],
    // The error of `fetch` if the connection is lost while the answer is read.
    ['terminated', ACCOUNT_OUT_OF_REACH_MESSAGE],
    // The error's text contains this route if the account server refused the request without giving a reason.
    ['/api/user-automations', ACCOUNT_OUT_OF_REACH_MESSAGE],
  ],
  fallback: 'Something went wrong.',
}

const signIn: Rewording = {
  phrases: [
    ['authentication was canceled', 'Sign-in was canceled.'],
    [
      'native macOS authentication is unavailable',
      'Sign-in is temporarily unavailable. Please restart Orvella and try again.',
    ],
    [
      'failed to start the authentication session',
      'Orvella could not open the sign-in window. Please try again.',
    ],
  ],
  fallback: 'Something went wrong while signing in.',
}

/**
 * If the request belongs to an automation or starts a sign-in, returns a new error with a message for the user, but
 * without the error's code. For all other requests, returns the same error.
 */
export function rewordAutomationOrSignInError(requestName: string, error: unknown): unknown {
  const rewording = requestName.startsWith('scheduler.')
    ? scheduler
    : requestName === 'auth.startOAuth'
      ? signIn
      : null
  return rewording ? new Error(reword(error, rewording)) : error
}

/**
 * The message that users read after a failed run. `lastError` is the text that the automation's record stores. If a
 * sync has failed for several reasons, they are separated by semicolons.
 */
export const automationFailureText = (lastError: string): string =>
  [...new Set(lastError.split('; ').map((reason) => reword(reason, scheduler)))].join(' ')

function reword(error: unknown, { phrases, fallback }: Rewording): string {
  const text = messageOf(error ?? 'Unknown error')
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^[a-z]*Error:\s*/i, '')
    .trim()
  const lower = text.toLowerCase()
  const message = phrases.find(([phrase]) => lower.includes(phrase.toLowerCase()))?.[1]
  return message ?? sentenceForError(text) ?? (text || fallback)
}
