import type { TvAnswer, TvMessage } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { tryParseInlineBinaryThumbnailFrame, type InlineThumbnail } from '../art/inlineThumbnail'
import { parseObject, textOf } from '../../../shared/jsonObject'

/** A message from a TV, parsed once for all code that handles it. */
export interface ParsedMessage {
  raw: Buffer
  /** Null when the frame isn't JSON. */
  message: TvMessage | null
  /** The part that comes from the TV's art application; null if there is none. */
  answer: TvAnswer | null
  /** Why `message` or `answer` couldn't be parsed. Null if there was no error. */
  problem: string | null
  thumbnail: InlineThumbnail | null
}

export const ART_MESSAGE = 'd2d_service_message'

export function parseMessage(raw: Buffer): ParsedMessage {
  const frame: ParsedMessage = { raw, message: null, answer: null, problem: null, thumbnail: null }
  try {
    frame.message = parseObject(raw)
    if (frame.message.event === ART_MESSAGE) frame.answer = parseObject(frame.message.data)
  } catch (error) {
    frame.problem = messageOf(error)
    if (!frame.message) frame.thumbnail = tryParseInlineBinaryThumbnailFrame(raw)
  }
  return frame
}

/** The event name of a message from the art application. */
export const eventNameOf = (answer: TvAnswer): string => textOf(answer.event) ?? ''

/** The id of the request that an answer belongs to, or null if the TV doesn't say. */
export function requestIdOf(answer: TvAnswer): string | null {
  return answer.request_id || answer.id || null
}
