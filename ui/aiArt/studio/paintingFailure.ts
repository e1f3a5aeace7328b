import { RequestFailure } from '../../window/requestFailure'
import { toUserMessage } from '../../window/toUserMessage'
import type { AiUsage } from '../aiArtApi'

/**
 * The statuses after which it is unknown whether the server made the painting. Null means that no answer came. The
 * others come from proxies, which didn't get the server's answer.
 */
const unanswered: readonly (number | null)[] = [null, 502, 503, 504]

/**
 * The message for an order that has failed. Suggests "Try again" only if no painting can have been made, because each
 * painting counts against the month's allowance.
 */
export function paintingFailureText(error: unknown): string {
  if (error instanceof RequestFailure) {
    if (error.isTimeout)
      return 'This painting is taking longer than usual. It will appear in AI Art if it finishes.'
    if (unanswered.includes(error.status)) return "No answer came. If the painting was made, it's in AI Art."
  }
  return toUserMessage(error, "The painting couldn't be made. Try again.")
}

/**
 * The user's allowance, which the server may send along when it refuses an order. Null if the error doesn't contain it.
 */
export function usageFromFailure(error: unknown): AiUsage | null {
  const body = error instanceof RequestFailure ? error.body : null
  const usage: unknown = typeof body === 'object' && body !== null ? Reflect.get(body, 'usage') : null
  return typeof usage === 'object' && usage !== null && 'remaining' in usage ? (usage as AiUsage) : null
}
