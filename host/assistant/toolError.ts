import { hasCode } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'

/** An error whose message is meant for the assistant and reaches it unchanged. */
export class ToolError extends Error {
  override readonly name = 'ToolError'
}

/** The text that an assistant reads after a failed tool call. */
export function textForAssistant(error: unknown): string {
  const reason = failureReason(error)
  return error instanceof ToolError ? reason : `Orvella couldn't do that: ${reason}`
}

/** Returns the error's message, or advice if a TV has refused a request, because then the message is only a number. */
export const failureReason = (error: unknown): string =>
  hasCode(error, 'TV_REFUSED')
    ? 'the TV refused it. Make sure that its Art Mode works, then try again.'
    : messageOf(error)
