import { messageOf } from '../../shared/messageOf'
import { serverText } from '../window/requestFailure'
import { withoutTransportPrefix } from '../window/toUserMessage'

/** Why something failed, for an assistant to pass on. */
export const assistantErrorText = (failure: unknown): string =>
  serverText(failure) ?? serverText(failure, 'message') ?? withoutTransportPrefix(messageOf(failure))

/** Puts what was tried before the reason. */
export async function explained<T>(attempt: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    throw new Error(`${attempt}: ${assistantErrorText(error)}`, { cause: error })
  }
}
