import type { TvAnswer, TvMessage } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { loggable } from '../../storage/loggable'
import { artmodeValueOf, isArtmodeStatusEvent, type ArtModeState } from '../art/artModeState'
import { DELETED_EVENTS } from './artRequests'
import type { ArtSocket } from './artSocket'
import type { ConnectionRecorder } from './connectionRecorder'
import { requestIdOf, ART_MESSAGE, eventNameOf, type ParsedMessage } from './tvMessage'
import { parseJsonObjectOrThrow, type JsonObject } from '../../../shared/jsonObject'
import { reportedHostOrKnown } from '../tvAddress'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'

export interface DispatchContext {
  isCurrent(socket: ArtSocket): boolean
  readyToUse(transferId: string | null, connInfo: JsonObject): void
  imageAdded(transferId: string | null, added: TvAnswer, tvKey: TvKey): void
  /** Called for each error answer, to any request. */
  refused(requestId: string | null, errorCode: unknown): void
  imageDeleted(requestId: string | null, deleted: TvAnswer): void
  artMode: ArtModeState
  askArtmodeStatus(): Promise<unknown>
  /** Called for each message on the current socket that doesn't come from the art application. */
  channelEvent(event: string | undefined): void
  forward(message: TvMessage, answer: TvAnswer | null): void
  recorder: Pick<ConnectionRecorder, 'recordMessage'>
}

/**
 * Handles each message from a TV, before the requests that wait for answers see it. Messages on an old socket can still
 * confirm uploads, but they don't affect Art Mode and pairing, because the connection may have changed to another TV.
 */
export function dispatchMessage(parsed: ParsedMessage, socket: ArtSocket, context: DispatchContext): void {
  const { message, answer } = parsed
  recordDetails(parsed, context.recorder)
  if (!message) return
  try {
    if (answer) handleUploadEvent(answer, socket, context)
    if (!context.isCurrent(socket)) return
    if (answer) handleArtmodeEvent(answer, socket, context)
    else context.channelEvent(message.event)
  } finally {
    // When a client connects, the TV sends that client's data to all others, pairing token included. So tokens are
    // removed before the message is passed on.
    context.forward(answer ? message : (loggable(message) as TvMessage), answer)
  }
}

function handleUploadEvent(answer: TvAnswer, socket: ArtSocket, context: DispatchContext): void {
  if (answer.event === 'image_added') context.imageAdded(requestIdOf(answer), answer, tvKeyOf(socket.tv)!)
  if (answer.event === 'error') context.refused(requestIdOf(answer), answer.error_code)
  if (DELETED_EVENTS.includes(eventNameOf(answer))) context.imageDeleted(requestIdOf(answer), answer)
  if (answer.event !== 'ready_to_use') return
  try {
    const connInfo = parseJsonObjectOrThrow(answer.conn_info)
    const host = reportedHostOrKnown(connInfo, socket.tv.ip)
    context.readyToUse(requestIdOf(answer), { ...connInfo, ip: host, host })
  } catch (error) {
    console.warn(
      `[Simple] ${socket.tv.ip} is ready for a picture, but its address can't be read: ${messageOf(error)}`,
    )
  }
}

function handleArtmodeEvent(answer: TvAnswer, socket: ArtSocket, context: DispatchContext): void {
  const value = artmodeValueOf(answer)
  if (value) context.artMode.setValue(socket.tv.ip, value)
  if (eventNameOf(answer).includes('wakeup')) context.askArtmodeStatus().catch(() => {})
}

function recordDetails(parsed: ParsedMessage, recorder: Pick<ConnectionRecorder, 'recordMessage'>): void {
  const { raw: payload, message, answer, problem: error, thumbnail } = parsed
  if (thumbnail) {
    const { requestId, headerLength, prefixSize, binaryLength, mimeType, header, innerData } = thumbnail
    const events = { headerEvent: header.event ?? null, innerEvent: innerData?.event ?? null }
    const sizes = { headerLength, prefixSize, binaryLength }
    return recorder.recordMessage({ phase: 'inline-binary-frame', requestId, ...sizes, mimeType, ...events })
  }
  if (!message) return recorder.recordMessage({ phase: 'outer-parse-error', error, payload })
  const messageEvent = message.event ?? null
  recorder.recordMessage({ phase: 'parsed', messageEvent, payload })
  if (answer) {
    const event = eventNameOf(answer)
    const tellsArtmode = isArtmodeStatusEvent(event) || event === 'art_mode_changed'
    recorder.recordMessage({
      phase: 'd2d-parsed',
      messageEvent,
      d2dEvent: answer.event ?? null,
      requestId: requestIdOf(answer),
      errorCode: answer.error_code ?? null,
      ...(tellsArtmode && { artmodeValue: artmodeValueOf(answer) }),
    })
  } else if (messageEvent === ART_MESSAGE) {
    const dataPreview = typeof message.data === 'string' ? message.data.slice(0, 160) : null
    recorder.recordMessage({ phase: 'd2d-parse-error', messageEvent, error, dataPreview })
  }
}
