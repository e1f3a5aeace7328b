import { RequestFailure } from '../../window/requestFailure'
import { toUserMessage } from '../../window/toUserMessage'
import type { AiUsage } from '../aiArtApi'

/** Something between here and the server gave up waiting. The server itself may have gone on. */
const unanswered: readonly (number | null)[] = [null, 502, 503, 504]

/** Whoever reads "Try again" pays twice, if the painting was made after all. */
export function paintingFailureText(error: unknown): string {
  if (error instanceof RequestFailure) {
    if (error.isTimeout)
      return 'This painting is taking longer than usual. It will appear in AI Art if it finishes.'
    if (unanswered.includes(error.status)) return "No answer came. If the painting was made, it's in AI Art."
  }
  return toUserMessage(error, "The painting couldn't be made. Try again.")
}

/** A refusal, too, tells how many are left. */
export function usageOfFailure(error: unknown): AiUsage | null {
  const body = error instanceof RequestFailure ? error.body : null
  const usage: unknown = typeof body === 'object' && body !== null ? Reflect.get(body, 'usage') : null
  return typeof usage === 'object' && usage !== null && 'remaining' in usage ? (usage as AiUsage) : null
}
