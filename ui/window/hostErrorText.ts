import { messageOf } from '../../shared/messageOf'
import { withoutTransportPrefix } from './toUserMessage'

/** The host's error message, without the prefix that the bridge adds. If the message is empty, returns `fallback`. */
export const hostErrorText = (error: unknown, fallback: string): string =>
  withoutTransportPrefix(messageOf(error)).trim() || fallback
