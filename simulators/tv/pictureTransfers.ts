import type { Socket } from 'node:net'
import sharp from 'sharp'
import type { TvBehaviour } from './behaviour'
import type { Client, TvChannels } from './channels'
import type { TvEventLog } from './eventLog'
import { formatTvDate, type Gallery, type Piece } from './gallery'
import type { TvPictures } from './tvPictures'
import { CLOSED_PORT, type TvPorts } from './ports'
import {
  contentIdsIn,
  INVALID_REQUEST,
  ArtAppError,
  REFUSED_PICTURE,
  UNKNOWN_REQUEST,
  type ArtRequest,
} from './artAppAnswers'
import {
  newUploadKey,
  handleUploadSocket,
  sendThumbnail,
  encodeThumbnailFrame,
  type Upload,
} from './transferFormat'

interface Tv {
  readonly ip: string
  behaviour: TvBehaviour
  eventLog: TvEventLog
  gallery: Gallery
  pictures: TvPictures
  channels: TvChannels
  servers: TvPorts
  setPower(power: 'off'): void
}

/** Receives the pictures that clients send to the TV, and sends thumbnails to clients. */
export class PictureTransfers {
  constructor(private readonly tv: Tv) {}

  /**
   * Handles requests for uploads and thumbnails. Resolves to the answer that the caller must send, or to null if there
   * is none. Returns undefined for all other requests. For a list of thumbnails, sends only the first one.
   */
  answerTransferRequest(client: Client, request: ArtRequest): Promise<object | null> | undefined {
    if (request.request === 'send_image') return this.prepareUpload(client, request)
    if (request.request === 'get_thumbnail')
      return this.answerThumbnailRequest(client, request, request.content_id)
    if (request.request !== 'get_thumbnail_list') return undefined
    return this.answerThumbnailRequest(client, request, contentIdsIn(request.content_id_list)?.[0])
  }

  /**
   * Receives a picture that comes in the same web socket message as the request to upload it. Only the oldest TVs
   * accept such messages. These TVs answer only once, after they have stored the picture.
   */
  async receiveInOneFrame(client: Client, request: ArtRequest, file: Buffer) {
    const { behaviour, channels, eventLog } = this.tv
    if (request.request !== 'send_image' || behaviour.upload !== 'in one frame')
      return eventLog.record('problem', `${request.request} came in a binary frame`)
    const upload = { ...uploadOf(request), imageDate: null }
    if (behaviour.uploadFault === 'storage is full')
      channels.sendEvent(client, { event: 'error', request_id: upload.id, error_code: REFUSED_PICTURE })
    else if (!this.applyUploadFault(client)) await this.addReceivedPicture(upload, file)
  }

  /** Stores a picture as a new piece, and sends the confirmation to all clients. */
  async addReceivedPicture(
    upload: Upload,
    file: Buffer,
    fault = this.tv.behaviour.uploadFault,
  ): Promise<Piece> {
    const { behaviour, channels, eventLog, gallery, pictures } = this.tv
    const { width = 0, height = 0 } = await sharp(file)
      .metadata()
      .catch(() => ({ width: 0, height: 0 }))
    const piece = gallery.add(
      {
        title: '',
        width,
        height,
        matteId: 'none',
        portraitMatteId: 'none',
        photoFilter: null,
        imageDate: this.listedDateOf(upload),
        listedFrom: Date.now() + behaviour.listAfterMs,
      },
      behaviour.reusesIds,
    )
    await pictures.store(piece.contentId, file)
    eventLog.record('picture', piece.contentId)
    if (fault === 'never confirms') return piece
    if (fault === 'drops the channel with the picture kept') {
      for (const guest of channels.allowedClients) channels.close(guest, 1006)
      return piece
    }

    const id = fault === 'confirms another picture' ? 'another' : upload.id
    const confirmation = {
      event: 'image_added',
      ...(behaviour.confirmsWithId && { request_id: id, id }),
      content_id: piece.contentId,
      category_id: piece.categories[0],
    }
    setTimeout(() => {
      for (const guest of channels.allowedClients) channels.sendEvent(guest, confirmation)
    }, behaviour.confirmAfterMs)
    return piece
  }

  private listedDateOf({ imageDate }: Upload): string {
    const { dates, clockOffBySeconds } = this.tv.behaviour
    if (dates === 'none') return ''
    if (dates === 'as sent' && imageDate) return imageDate
    return formatTvDate(new Date(Date.now() + clockOffBySeconds * 1000))
  }

  private async prepareUpload(client: Client, request: ArtRequest) {
    const { behaviour, eventLog, servers, ip } = this.tv
    const { upload: way, uploadFault: fault } = behaviour
    if (way === 'in one frame') throw new ArtAppError(UNKNOWN_REQUEST)
    if (fault === 'storage is full') throw new ArtAppError(REFUSED_PICTURE)
    if (fault === 'never ready') return null
    const secured = way === 'secure side socket'
    const upload = uploadOf(request)
    const key = newUploadKey()
    const open = await servers.openSideSocket(secured, (socket) => {
      if (fault === 'never reads') return void socket.pause()
      handleUploadSocket(socket, upload, key, {
        breaksOff: () => this.applyUploadFault(client, socket),
        done: (file) => void this.addReceivedPicture(upload, file),
        problem: (text) => eventLog.record('problem', text),
      })
    })
    const port = fault === 'port is no number' ? 'abc' : fault === 'port is closed' ? CLOSED_PORT : open
    const connection = JSON.stringify({ ip: behaviour.announcedIp ?? ip, port, key, secured })
    return {
      event: 'ready_to_use',
      conn_info: fault === 'unreadable address' ? connection.slice(0, 5) : connection,
      ...(fault === 'ready for another id' && { request_id: 'another', id: 'another' }),
    }
  }

  /** Simulates the faults that occur in the middle of an upload. Returns true if the picture is lost. */
  private applyUploadFault(client: Client, sideSocket?: Socket): boolean {
    switch (this.tv.behaviour.uploadFault) {
      case 'drops the channel':
        this.tv.channels.close(client, 1006)
        sideSocket?.destroy()
        return true
      case 'drops the channel and reads on':
        this.tv.channels.close(client, 1006)
        // Stops reading for a moment, so that the sender notices the closed channel before the whole picture has been
        // sent. In a real network, sending takes much longer than here.
        sideSocket?.pause()
        setTimeout(() => sideSocket?.resume(), 200)
        return false
      case 'stops half-way':
        sideSocket?.destroy()
        return true
      case 'loses power':
        this.tv.setPower('off')
        return true
      default:
        return false
    }
  }

  private async answerThumbnailRequest(client: Client, request: ArtRequest, contentId: unknown) {
    const { behaviour, channels, gallery, pictures, servers, ip } = this.tv
    const piece = gallery.find(contentId)
    if (!piece) throw new ArtAppError(INVALID_REQUEST)
    const picture = await pictures.landscapeThumbnail(piece)
    const { thumbnails: way, thumbnailHeader: form, thumbnailFault: fault } = behaviour
    if (way === 'in one frame') {
      const inner = { event: request.request, request_id: request.request_id ?? request.id }
      channels.send(client, encodeThumbnailFrame(inner, picture, form, fault))
      return null
    }
    const secured = way === 'secure side socket'
    const port = await servers.openSideSocket(secured, (socket) => void sendThumbnail(socket, picture, fault))
    return { conn_info: JSON.stringify({ ip: behaviour.announcedIp ?? ip, port, secured }) }
  }
}

function uploadOf(request: ArtRequest): Upload {
  const { request_id: requestId, id, file_type: type, file_size: size, image_date: date } = request
  return {
    id: requestId ?? id,
    fileType: String(type),
    size: typeof size === 'number' ? size : 0,
    imageDate: typeof date === 'string' ? date : null,
  }
}
