import { hasCode } from '../../shared/errorCodes'
import { serverErrorText } from './requestFailure'

/** The texts of Node.js, sharp and Windows for a full disk. Errors of sharp have no code. */
const diskIsFull = /no space left on device|not enough space on the disk|disk quota exceeded/i

/**
 * The first pattern that matches an error's text decides which sentence the user sees. Error codes can't replace the
 * patterns, because syncs store only the texts of failures. Code that decides what to do after an error must compare
 * codes (`shared/errorCodes.ts`), not texts.
 */
const sentences: Array<[pattern: RegExp, sentence: string]> = [
  [diskIsFull, 'Your disk is full. Free up some space, then try again.'],
  [
    /exceeds pixel limit|too large to open/i,
    'This image is too large to open. Orvella supports images up to 10,000 × 10,000 pixels.',
  ],
  [
    // macOS asks the user whether Orvella may use folders such as Downloads. Some virus scanners protect folders, too.
    /^(EACCES|EPERM)\b/,
    "Your system doesn't let Orvella use this folder. Allow it in the system's privacy settings, or use another folder.",
  ],
  [/^ENOENT\b|Input file is missing/i, 'A file is no longer where it was.'],
  [/unsupported image format/i, "Orvella can't open this file as a picture."],
  [
    /TV is not reachable/i,
    "Your TV isn't reachable right now. Make sure it's on and connected to the same network, then try again.",
  ],
  [
    /Transfer to \S+ (failed|timed out)|Connection to \S+ closed before|Invalid upload address|Upload timeout/i,
    "The TV didn't take the picture.",
  ],
  [
    /Could not authorize the TV connection/i,
    "Orvella couldn't connect to your TV right now. Try waking the TV and reconnecting, then try again.",
  ],
  [/Set a primary TV before (running|using)/i, 'Choose a primary TV before trying that.'],
  [/Sign in to use automations/i, 'Sign in to use automations.'],
  [
    /row-level security|permission denied for/i,
    "Your Orvella account doesn't have access to this collection.",
  ],
]
const bareStatus = /^Request failed with status code \d+$/i
const reporting = /slack|webhook|invalid_blocks|failed to send diagnostic report/i

/** The message for the user about any error: from the host, from the account server, or a plain string. */
export function toUserMessage(error: unknown, fallback = 'Something went wrong.'): string {
  if (isForDevelopers(error)) return fallback
  const text = withoutTransportPrefix(serverErrorText(error) ?? messageOrEmpty(error))
    .replace(/^[a-z]+error:\s*/i, '')
    .trim()
  if (!text) return fallback
  const sentence = sentences.find(([pattern]) => pattern.test(text))?.[1]
  if (sentence) return sentence
  if (bareStatus.test(text)) return fallback
  return reporting.test(text) ? 'Failed to send diagnostic report.' : text
}

/** Whether users shouldn't see the error's text: it is a programming error or a cancelled operation. */
const isForDevelopers = (error: unknown) =>
  error instanceof TypeError || (error instanceof Error && error.name === 'AbortError')

/** The message for a failed sign-in. Uses the server's own text, if its answer contains one. */
export const signInErrorMessage = (error: unknown, fallback: string): string =>
  serverErrorText(error, 'message') ?? toUserMessage(error, fallback)

/**
 * The text of the error if the user can solve the problem, for example by choosing another save folder. Otherwise, the
 * text `otherwise`.
 */
export function fixableReasonOr(error: unknown, otherwise: string): string {
  const isFixable =
    hasCode(error, 'PHOTOS_BEING_SAVED', 'LIBRARY_AWAY', 'FOLDER_UNUSABLE', 'EACCES', 'EPERM') ||
    diskIsFull.test(messageOrEmpty(error))
  return isFixable ? toUserMessage(error) : otherwise
}

/** Removes the prefix that the bridge adds to the message of a failed request. */
export function withoutTransportPrefix(text: string): string {
  return text.replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
}

function messageOrEmpty(error: unknown): string {
  if (typeof error === 'object' && error !== null) {
    return 'message' in error && typeof error.message === 'string' ? error.message : ''
  }
  return error == null ? '' : String(error)
}
