import { artmodeValueOf, tellsArtMode } from '../../art/artModeState'
import type { ConnectionRecorder } from './connectionRecorder'
import { ART_MESSAGE, eventNameOf, requestIdOf, type ParsedMessage } from '../messages/tvMessage'

/** Records a message from a TV for error reports. */
export function recordTvMessage(
  parsed: ParsedMessage,
  recorder: Pick<ConnectionRecorder, 'recordMessage'>,
): void {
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
    recorder.recordMessage({
      phase: 'd2d-parsed',
      messageEvent,
      d2dEvent: answer.event ?? null,
      requestId: requestIdOf(answer),
      errorCode: answer.error_code ?? null,
      ...(tellsArtMode(event) && { artmodeValue: artmodeValueOf(answer) }),
    })
  } else if (messageEvent === ART_MESSAGE) {
    const dataPreview = typeof message.data === 'string' ? message.data.slice(0, 160) : null
    recorder.recordMessage({ phase: 'd2d-parse-error', messageEvent, error, dataPreview })
  }
}
