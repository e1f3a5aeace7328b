/*
 * Moves pictures between clients and one simulated TV. An upload either arrives whole with its
 * request, or is announced first: the TV opens a side socket, answers with its address and a key,
 * and takes the picture from there. Both ways end in the same step, which adds a piece to the
 * gallery, stores the bytes under its id and later confirms it to the connected guests. Thumbnails
 * leave in a frame on the client's channel or over a side socket. The TV's behaviour decides which
 * way is taken and which fault is played.
 */
import sharp from 'sharp'
import type { TvBehaviour } from './behaviour'
import type { Client, TvChannels } from './channels'
import type { Diary } from './diary'
import { dateText, parseDateText, type Gallery } from './gallery'
import type { TvPictures } from './pictures'
import { CLOSED_PORT, type TvPorts } from './ports'
import { MALFORMED, Refusal, UNKNOWN, type ArtRequest } from './requests'
import { newKey, receivePicture, sendThumbnail, thumbnailFrame, type Upload } from './transfers'

interface Tv {
  behaviour: TvBehaviour
  diary: Diary
  gallery: Gallery
  pictures: TvPictures
  channels: TvChannels
  servers: TvPorts
  readonly ip: string
  next(question: string, plan: { error: string }): void
}

/** Pictures on their way to the TV, and thumbnails on their way out. */
export class PictureTraffic {
  constructor(private readonly tv: Tv) {}

  /** The answer to a request that moves a picture; null when nothing is answered; undefined for other requests. */
  answer(client: Client, request: ArtRequest): Promise<object | null> | undefined {
    if (request.request === 'send_image') return this.prepareUpload(client, request)
    if (request.request === 'get_thumbnail') return this.giveThumbnail(client, request, request.content_id)
    if (request.request !== 'get_thumbnail_list') return undefined
    // Only the first id of the list is served. An empty list leaves `first` undefined, and the
    // gallery lookup decides what happens then.
    const [first] = request.content_id_list as { content_id: string }[]
    return this.giveThumbnail(client, request, first?.content_id)
  }

  /** The way of the oldest Frames: request and file come together, and only the confirmation goes back. */
  async takeInOneFrame(client: Client, request: ArtRequest, file: Buffer) {
    if (request.request !== 'send_image' || this.tv.behaviour.upload !== 'in one frame')
      return this.tv.diary.record('problem', `${request.request} came in a binary frame`)
    // Clearing the date makes `keep` use the current time, even if the request carries a date.
    await this.keep(client, { ...uploadOf(request), imageDate: null }, file)
  }

  /**
   * Resolves as soon as the side socket listens, before any byte of the picture has arrived.
   * Storing happens later, in the socket's callback.
   */
  private async prepareUpload(client: Client, request: ArtRequest) {
    const { behaviour, diary, servers, ip } = this.tv
    if (behaviour.upload === 'in one frame') throw new Refusal(UNKNOWN)
    if (behaviour.uploadFault === 'never ready') return null
    const secured = behaviour.upload === 'secure side socket'
    const upload = uploadOf(request)
    const key = newKey()
    const port = await servers.openSideSocket(secured, (socket) =>
      receivePicture(socket, upload, key, behaviour.uploadFault, (picture, problem) => {
        if (problem) diary.record('problem', problem)
        if (picture) void this.keep(client, upload, picture)
      }),
    )
    // Only these two faults replace the port: "port is closed" announces 1, for example. With any
    // other fault, or none, the lookup finds nothing and the real port is used.
    const told = { 'port is no number': 'abc', 'port is closed': CLOSED_PORT } as Record<
      string,
      string | number
    >
    const connection = {
      ip: behaviour.announcedIp ?? ip,
      port: told[behaviour.uploadFault ?? ''] ?? port,
      key,
      secured,
    }
    // `conn_info` is JSON text inside the answer, not a nested object, so the text "{ip" makes the
    // client's parsing fail.
    return {
      event: 'ready_to_use',
      conn_info: behaviour.uploadFault === 'unreadable address' ? '{ip' : JSON.stringify(connection),
      ...(behaviour.uploadFault === 'ready for another id' && { request_id: 'another', id: 'another' }),
    }
  }

  private async keep(client: Client, upload: Upload, file: Buffer) {
    const { behaviour, channels, diary, gallery, pictures } = this.tv
    // This comes before anything is stored, so the picture is lost together with the channel.
    if (behaviour.uploadFault === 'drops the channel') return channels.close(client, 1006)
    // A file that sharp can't read is still accepted, as a piece of 0 by 0 pixels.
    const { width = 0, height = 0 } = await sharp(file)
      .metadata()
      .catch(() => ({ width: 0, height: 0 }))
    // The offset below applies to sent dates too: with `dateOffBySeconds` at 3600, a picture dated
    // 12:00 is listed as 13:00.
    const sentAt = upload.imageDate ? parseDateText(upload.imageDate) : new Date()
    const piece = gallery.add(
      {
        title: '',
        width,
        height,
        matteId: 'none',
        portraitMatteId: 'none',
        photoFilter: null,
        imageDate: dateText(new Date(sentAt.getTime() + behaviour.dateOffBySeconds * 1000)),
        listedFrom: Date.now() + behaviour.listAfterMs,
      },
      behaviour.reusesIds,
    )
    // The gallery has to add the piece first, because the file is stored under the id it assigns.
    // The diary mentions the picture only once it is stored.
    await pictures.put(piece.contentId, file)
    diary.record('picture', piece.contentId)
    if (behaviour.busyAfterUpload)
      for (const request of ['get_thumbnail', 'get_thumbnail_list']) this.tv.next(request, { error: '-1' })
    // The picture stays in the gallery here; only the confirmation is missing.
    if (behaviour.uploadFault === 'never confirms') return

    const id = behaviour.uploadFault === 'confirms another picture' ? 'another' : upload.id
    const confirmation = {
      event: 'image_added',
      ...(behaviour.confirmsWithId && { request_id: id, id }),
      content_id: piece.contentId,
      category_id: piece.categories[0],
    }
    // The guests are looked up when the timer fires, so clients that joined in the meantime are
    // told as well, not just the sender.
    setTimeout(() => {
      for (const guest of channels.guests) channels.sendEvent(guest, confirmation)
    }, behaviour.confirmAfterMs)
  }

  /**
   * Returns null after sending the frame itself, so that the caller doesn't answer a second time.
   * With a side socket, the answer only says where to fetch the picture.
   */
  private async giveThumbnail(client: Client, request: ArtRequest, contentId: unknown) {
    const { behaviour, channels, gallery, pictures, servers, ip } = this.tv
    const piece = gallery.find(contentId)
    if (!piece) throw new Refusal(MALFORMED)
    const picture = await pictures.thumbnail(piece)
    const { thumbnailFault: fault } = behaviour
    if (behaviour.thumbnails === 'in one frame') {
      channels.send(client, thumbnailFrame(request.request_id ?? request.id, request.request, picture, fault))
      return null
    }
    const secured = behaviour.thumbnails === 'secure side socket'
    const port = await servers.openSideSocket(secured, (socket) => void sendThumbnail(socket, picture, fault))
    return { conn_info: JSON.stringify({ ip: behaviour.announcedIp ?? ip, port, secured }) }
  }
}

function uploadOf(request: ArtRequest): Upload {
  // `request_id` wins over `id` when both are present. A size that isn't a number, such as the
  // text "1000", becomes null.
  const { request_id: requestId, id, file_type: type, file_size: size, image_date: date } = request
  return {
    id: requestId ?? id,
    fileType: String(type),
    size: typeof size === 'number' ? size : null,
    imageDate: typeof date === 'string' ? date : null,
  }
}
