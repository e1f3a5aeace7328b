import type { TvAnswer } from '../../../../shared/bridge/tv'
import { messageOf } from '../../../../shared/messageOf'
import { parseThumbnailMessage, type InlineThumbnail } from '../../art/thumbnails/inlineThumbnail'
import { parseJsonObjectOrThrow, stringOrNull } from '../../../../shared/jsonObject'

/** A message as the TV sent it. */
export interface TvMessage {
  event?: string
  data?: unknown
  [field: string]: unknown
}

/** A message from a TV, parsed once for all code that handles it. */
export interface ParsedMessage {
  raw: Buffer
  /** Null if the message isn't JSON. */
  message: TvMessage | null
  /** The part that comes from the TV's art application. Null if there is none, or if it can't be parsed. */
  answer: TvAnswer | null
  /** Why `message` or `answer` couldn't be parsed. Null if there was no error. */
  problem: string | null
  thumbnail: InlineThumbnail | null
}

/** The result of a request that the TV hasn't answered in time. The TV may have carried it out anyway. */
export type NoAnswer = null

export const ART_MESSAGE = 'd2d_service_message'

/** Never throws. If the message can't be parsed, `problem` says why. */
export function parseMessage(raw: Buffer): ParsedMessage {
  const message: ParsedMessage = { raw, message: null, answer: null, problem: null, thumbnail: null }
  try {
    message.message = parseJsonObjectOrThrow(raw)
    if (message.message.event === ART_MESSAGE) message.answer = parseJsonObjectOrThrow(message.message.data)
  } catch (error) {
    message.problem = messageOf(error)
    if (!message.message) message.thumbnail = parseThumbnailMessage(raw)
  }
  return message
}

/** The event name of a message from the art application. Empty if the message has none. */
export const eventNameOf = (answer: TvAnswer): string => stringOrNull(answer.event) ?? ''

/** The id of the request that an answer belongs to, or null if the TV doesn't say. */
export function requestIdOf(answer: TvAnswer): string | null {
  return answer.request_id || answer.id || null
}
