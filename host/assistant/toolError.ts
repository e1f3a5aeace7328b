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

/** Returns the error's message, or advice if the message would mislead the assistant. */
export function failureReason(error: unknown): string {
  // The message of such an error is only a number.
  if (hasCode(error, 'TV_REFUSED')) {
    return 'the TV refused it. Make sure that its Art Mode works, then try again.'
  }
  const message = messageOf(error)
  // Assistants often pass the address of a web page that shows the picture.
  return /unsupported image format/.test(message)
    ? "this isn't an image that Orvella can open. A link must lead to the image file itself, not to a web page."
    : message
}
