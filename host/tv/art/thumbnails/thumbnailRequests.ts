import { randomInt, randomUUID } from 'node:crypto'
import type { Lan } from '../../../../platform/lan'
import type { TvAnswer } from '../../../../shared/bridge/tv'
import { messageOf } from '../../../../shared/messageOf'
import { wrapArtRequest } from '../../connection/messages/artRequests'
import type { ArtSocket, MessageListener } from '../../connection/messages/artSocket'
import type { ConnectionRecorder } from '../../connection/diagnostics/connectionRecorder'
import { ART_MESSAGE } from '../../connection/messages/tvMessage'
import type { InlineThumbnail } from './inlineThumbnail'
import {
  parseJsonObjectOrThrow,
  parseIntOfFirstPresent,
  type JsonObject,
} from '../../../../shared/jsonObject'
import { isTlsFlagSet, createSideSocket, type SideSocketAddress } from '../../transfer/sideSocket'
import { SideSocketThumbnail } from './sideSocketThumbnail'
import type { TvTimeLimits } from '../../timeLimits'
import { reportedHostOrKnown } from '../../tvAddress'
import { TvRefusalError } from '../../tvRefusals'

export interface ThumbnailsContext {
  lan: Lan
  socket(): ArtSocket | null
  getApiVersionOrAssumed(): Promise<string>
  recorder: Pick<ConnectionRecorder, 'recordThumbnail'>
  limits: Pick<TvTimeLimits, 'thumbnailAnswer' | 'thumbnailSocket'>
}

/** The reason for the request and facts about the piece. Only for diagnostics. */
export interface ThumbnailRequestDetails {
  source?: string
  categoryId?: string | null
  title?: string | null
  matteId?: string | null
}

type RecordStep = (phase: string, details?: JsonObject) => void

/**
 * Loads thumbnails from a TV. After any error, the result is null, because nothing important depends on a thumbnail.
 * Some TVs send the picture on the art channel, others return the address of a side socket, which is an extra
 * connection for one picture.
 */
export class ThumbnailRequests {
  constructor(private readonly context: ThumbnailsContext) {}

  /** Returns the thumbnail as a data URI, or null after any error. */
  async tryToLoadThumbnail(
    contentId: string,
    detailsForReports: ThumbnailRequestDetails = {},
  ): Promise<string | null> {
    const { source = 'standard', categoryId = null, title = null, matteId = null } = detailsForReports
    const record: RecordStep = (phase, details) =>
      this.context.recorder.recordThumbnail({
        action: 'get-thumbnail',
        phase,
        contentId,
        source,
        categoryId,
        title,
        matteId,
        ...details,
      })
    try {
      return await this.requestThumbnail(contentId, record)
    } catch (error) {
      record('exception', { error: messageOf(error) })
      return null
    }
  }

  private async requestThumbnail(contentId: string, record: RecordStep): Promise<string | null> {
    const socket = this.context.socket()
    const apiVersion = await this.context.getApiVersionOrAssumed()
    const requestId = randomUUID()
    const request = thumbnailRequest(contentId, requestId, apiVersion)
    const about = { apiVersion, requestType: request.request }
    if (!socket?.isOpen) {
      record('skipped', { reason: 'websocket-not-open', ...about })
      return null
    }
    record('request', { requestId, ...about })
    const answer = await this.ask(socket, request, requestId, record)
    if (!answer) {
      record('timeout', { requestId, ...about })
      return null
    }
    if ('imageBuffer' in answer) return recordAndEncodeInlinePicture(answer as InlineThumbnail, record)
    const address = readSideSocketAddress(answer, socket.tv.ip, (phase, details) =>
      record(phase, { requestId, ...about, ...details }),
    )
    if (!address) return null
    record('response', { requestId, ...about, ...address })
    try {
      const picture = await this.fetchThumbnailViaTCP(address)
      record('success', { requestId, byteLength: picture.length })
      return dataUri('image/jpeg', picture)
    } catch (error) {
      record('tcp-error', { requestId, error: messageOf(error) })
      return null
    }
  }

  /** Accepts only an answer with this request's id, because many requests wait on one socket at the same time. */
  private ask(socket: ArtSocket, request: object, requestId: string, record: RecordStep) {
    return new Promise<InlineThumbnail | TvAnswer | null>((resolve) => {
      const settle = (answer: InlineThumbnail | TvAnswer | null) => {
        clearTimeout(timer)
        stopListening()
        resolve(answer)
      }
      const receive: MessageListener = ({ raw, message, answer, problem, thumbnail }) => {
        if (thumbnail?.requestId === requestId && thumbnail.imageBuffer.length > 0) settle(thumbnail)
        else if (!message) record('message-parse-error', { requestId, error: problem, payload: raw })
        else if (answer && (answer.request_id === requestId || answer.id === requestId)) settle(answer)
        else if (!answer && message.event === ART_MESSAGE) {
          record('inner-message-parse-error', { requestId, payload: raw })
        }
      }
      const stopListening = socket.listen(receive, () => settle(null))
      const timer = setTimeout(() => settle(null), this.context.limits.thumbnailAnswer)
      socket.send(JSON.stringify(wrapArtRequest(request))).catch(() => {})
    })
  }

  private fetchThumbnailViaTCP(address: SideSocketAddress): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      const socket = createSideSocket(this.context.lan, address)
      if (!socket) return reject(new Error(`Nothing answers at ${address.host}:${address.port}`))
      const timer = setTimeout(
        () => socket.destroy(new Error('TCP thumbnail fetch timeout')),
        this.context.limits.thumbnailSocket,
      )
      const picture = new SideSocketThumbnail()
      socket.on('data', (chunk: Buffer) => {
        try {
          const complete = picture.add(chunk)
          if (!complete) return
          resolve(complete)
          socket.destroy()
        } catch (error) {
          socket.destroy(error as Error)
        }
      })
      socket.on('error', reject)
      socket.on('close', () => {
        clearTimeout(timer)
        reject(new Error('Connection closed before thumbnail data received'))
      })
    })
  }
}

/**
 * Whether a TV expects a list of pieces in a thumbnail request. TVs do so since version 4.0.0.0 of their art interface.
 * The short form "4.0" counts as older.
 */
const takesList = (apiVersion: string) => Number.parseInt(apiVersion.replaceAll('.', ''), 10) >= 4000

function thumbnailRequest(contentId: string, requestId: string, apiVersion: string) {
  const ids = {
    id: requestId,
    request_id: requestId,
    conn_info: { d2d_mode: 'socket', connection_id: randomInt(2 ** 32), id: requestId },
  }
  return takesList(apiVersion)
    ? { request: 'get_thumbnail_list', content_id_list: [{ content_id: contentId }], ...ids }
    : { request: 'get_thumbnail', content_id: contentId, ...ids }
}

function recordAndEncodeInlinePicture(thumbnail: InlineThumbnail, record: RecordStep): string {
  const { requestId, prefixSize, headerLength, binaryLength, mimeType, header, innerData } = thumbnail
  record('inline-binary-frame', {
    requestId,
    prefixSize,
    headerLength,
    binaryLength,
    mimeType,
    headerEvent: header.event ?? null,
    innerEvent: innerData?.event ?? null,
  })
  const { transport, imageBuffer } = thumbnail
  record('success', { requestId, transport, mimeType, byteLength: imageBuffer.length })
  return dataUri(mimeType, imageBuffer)
}

function readSideSocketAddress(answer: TvAnswer, tvIp: string, record: RecordStep): SideSocketAddress | null {
  if (answer.event === 'error' || !answer.conn_info) {
    const isRefusal = answer.event === 'error'
    record('error', {
      event: answer.event ?? null,
      errorCode: answer.error_code ?? null,
      error: isRefusal ? new TvRefusalError(answer.error_code).message : null,
      reason: isRefusal ? 'tv-error' : 'no-conn-info',
    })
    return null
  }
  let connInfo: JsonObject
  try {
    connInfo = parseJsonObjectOrThrow(answer.conn_info)
  } catch (error) {
    const connInfoPreview = String(answer.conn_info).slice(0, 160)
    record('conn-info-parse-error', { error: messageOf(error), connInfoPreview })
    return null
  }
  const port = parseIntOfFirstPresent(connInfo.port)
  if (!(port >= 1 && port <= 65535)) {
    record('invalid-conn-info')
    return null
  }
  return { host: reportedHostOrKnown(connInfo, tvIp), port, secured: isTlsFlagSet(connInfo.secured) }
}

const dataUri = (mimeType: string, picture: Buffer) => `data:${mimeType};base64,${picture.toString('base64')}`
