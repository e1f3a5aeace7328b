import { messageOf } from '../../shared/messageOf'

/** The message of a failed `JSON.parse`, without its quotation from the parsed text, which may contain a token. */
export function parseErrorWithoutText(error: unknown): string {
  const message = messageOf(error)
  return message.replace(/[,\s]*(\.{3})?".*"(\.{3})?\s*/s, ' ').trim()
}
