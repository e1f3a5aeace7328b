import type { TvAnswer, TvMessage } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { tryParseInlineBinaryThumbnailFrame, type InlineThumbnail } from '../art/inlineThumbnail'
import { parseObject, textOf } from '../../../shared/jsonObject'

/** What a TV sent, read once for everyone who looks at it. */
export interface IncomingFrame {
  raw: Buffer
  /** Null when the frame isn't JSON. */
  message: TvMessage | null
  /** What the TV's art application says in the message. */
  answer: TvAnswer | null
  /** Why there is no message, or nothing readable in it. */
  problem: string | null
  thumbnail: InlineThumbnail | null
}

export const ART_MESSAGE = 'd2d_service_message'

export function readFrame(raw: Buffer): IncomingFrame {
  const frame: IncomingFrame = { raw, message: null, answer: null, problem: null, thumbnail: null }
  try {
    frame.message = parseObject(raw)
    if (frame.message.event === ART_MESSAGE) frame.answer = parseObject(frame.message.data)
  } catch (error) {
    frame.problem = messageOf(error)
    if (!frame.message) frame.thumbnail = tryParseInlineBinaryThumbnailFrame(raw)
  }
  return frame
}

/** What an answer or an event calls itself. */
export const eventOf = (answer: TvAnswer): string => textOf(answer.event) ?? ''

/** The request that an answer names. */
export function answeredId(answer: TvAnswer): string | null {
  return answer.request_id || answer.id || null
}
