import { messageOf } from '../../shared/messageOf'

/** Why a text is no JSON, without the piece of the text that the parser quotes: it may hold a token. */
export function parseErrorWithoutText(error: unknown): string {
  const message = messageOf(error)
  return message.replace(/[,\s]*(\.{3})?".*"(\.{3})?\s*/s, ' ').trim()
}
