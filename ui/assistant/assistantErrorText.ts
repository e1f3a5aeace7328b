import { messageOf } from '../../shared/messageOf'
import { serverErrorText } from '../window/requestFailure'
import { withoutTransportPrefix } from '../window/toUserMessage'

/** The error text for an AI app: the account server's message or, if there is none, the error's own. */
export const assistantErrorText = (failure: unknown): string =>
  serverErrorText(failure) ??
  serverErrorText(failure, 'message') ??
  withoutTransportPrefix(messageOf(failure))

/** Awaits `work`. If `work` fails, throws an error whose message starts with `attempt`. */
export async function withFailureExplained<T>(attempt: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    throw new Error(`${attempt}: ${assistantErrorText(error)}`, { cause: error })
  }
}
