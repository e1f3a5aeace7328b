import { libraryIsAway, photosAreBeingSaved } from '../../shared/bridge/library'
import { serverText } from './requestFailure'

/** The first that fits decides. */
const sentences: Array<[pattern: RegExp, sentence: string]> = [
  [
    /exceeds pixel limit|too large to open/i,
    'This image is too large to open. Orvella supports images up to 10,000 × 10,000 pixels.',
  ],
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

/** The sentence that a user reads about any failure: of the host, of the account server, or a plain text. */
export function toUserMessage(error: unknown, fallback = 'Something went wrong.'): string {
  if (isForDevelopers(error)) return fallback
  const text = withoutTransportPrefix(serverText(error) ?? textOf(error))
    .replace(/^[a-z]+error:\s*/i, '')
    .trim()
  if (!text) return fallback
  const sentence = sentences.find(([pattern]) => pattern.test(text))?.[1]
  if (sentence) return sentence
  if (bareStatus.test(text)) return fallback
  return reporting.test(text) ? 'Failed to send diagnostic report.' : text
}

/** A mistake of the window itself, or work that has been given up. */
const isForDevelopers = (error: unknown) =>
  error instanceof TypeError || (error instanceof Error && error.name === 'AbortError')

/** What a user reads of a sign-in that failed: the server's own words, if it has any. */
export const signInMessage = (error: unknown, fallback: string): string =>
  serverText(error, 'message') ?? toUserMessage(error, fallback)

/** The host's reason where the user can do something about it, else the sentence of whoever asked. */
export function mendableReason(error: unknown, otherwise: string): string {
  const reason = toUserMessage(error)
  return [photosAreBeingSaved, libraryIsAway].includes(reason) ? reason : otherwise
}

/** The host's own words of a failed request. */
export function withoutTransportPrefix(text: string): string {
  return text.replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
}

function textOf(error: unknown): string {
  if (typeof error === 'object' && error !== null) {
    return 'message' in error && typeof error.message === 'string' ? error.message : ''
  }
  return error == null ? '' : String(error)
}
