import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Lan } from '../../../platform/lan'
import type { TransferResult } from '../../../shared/bridge/sending'
import type { TvAnswer, TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import type { ImageLibraryService } from '../../images/imageLibraryService'
import { assertImageWithinLimits } from '../../images/imageLimits'
import { artRequestEnvelope } from '../link/artRequests'
import { textOf, type JsonObject } from '../../../shared/jsonObject'
import { SentDates, tvAt, type ArtLister, type Confirmation, type SentPicture } from './sentDates'
import { sendOverSideSocket } from './sideTransfer'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { UnconfirmedUploads } from './unconfirmedUploads'
import { notConnectedError, UploadRefusedError } from '../tvErrors'
import {
  createSocketUploadCommand,
  createWsBinarySendImagePayload,
  sideSocketHeader,
  uploadFileType,
  type UploadFileType,
} from './uploadMessages'

/** What a transfer needs of the connection that it is sent over. */
export interface UploadConnection extends ArtLister {
  isConnected(): boolean
  getApiVersion(): Promise<string>
  sendRawMessage(message: object): Promise<void>
  sendBinaryMessage(bytes: Uint8Array): Promise<void>
}

export interface ImageTransferOptions {
  lan: Lan
  images: Pick<ImageLibraryService, 'getImageLibrary'>
  store: ConstructorParameters<typeof UnconfirmedUploads>[0]
  limits?: TvTimeLimits
  now?: () => number
}

interface PendingUpload extends SentPicture {
  artUuid: string
  imageData: Buffer
  hash: string
  width: number | null
  height: number | null
  fileType: UploadFileType
  apiVersion: string | null
  transport: 'socket-d2d' | 'ws-binary-0.97'
  connection: UploadConnection
  isTransferring: boolean
  sideTransfer: AbortController
  /** All of it. Before, the TV can't have the picture. */
  hasLeft: boolean
  /** The ids of all pictures that the TV has told of since. */
  announced: Set<string | undefined>
  /** The TV has told of one since the last look into its list. */
  isHinted: boolean
  isLooking: boolean
  lookTimer?: NodeJS.Timeout
  /** What the TV has told of without naming an upload. It counts when nothing better comes soon. */
  supposed?: Confirmation
  supposedTimer?: NodeJS.Timeout
  timer: NodeJS.Timeout
  resolve(confirmation: Confirmation): void
  reject(error: Error): void
}

const KEPT_DIAGNOSTICS = 20
const REPORTED_DIAGNOSTICS = 10
const REMEMBERED_MS = 300_000

/**
 * Puts picture files into the libraries of TVs, several at once. Each upload belongs to the connection and the TV
 * that it was sent to; only what comes from there confirms or ends it.
 */
export class ImageTransferService {
  private readonly pendingTransfers = new Map<string, PendingUpload>()
  /** What ended uploads sent, to tell a late confirmation of the same picture from one of another. */
  private readonly ended = new Map<string, { hash: string; at: number }>()
  private readonly unconfirmed: UnconfirmedUploads
  private readonly recentUploadDiagnostics: JsonObject[] = []
  private readonly dates: SentDates
  /**
   * By TV, whether its confirmations name our uploads. Where they do, any other is somebody else's. Unknown until a
   * confirmation has shown it.
   */
  private readonly namesUploads = new Map<string, boolean>()
  private readonly limits: TvTimeLimits
  private readonly now: () => number

  constructor(private readonly options: ImageTransferOptions) {
    this.limits = options.limits ?? defaultTimeLimits
    this.now = options.now ?? Date.now
    this.dates = new SentDates(this.now)
    this.unconfirmed = new UnconfirmedUploads(options.store)
  }

  /** A TV names the address where it waits for a picture. It may do so twice. */
  handleReadyToUse(artUuid: string | null, connInfo: JsonObject): void {
    const upload = this.pendingTransfers.get(artUuid ?? '')
    if (!upload) return this.record('ready-to-use-missing-transfer', { artUuid })
    if (upload.isTransferring) return
    upload.isTransferring = true
    const { host, port = null, secured = null } = connInfo
    const connectionInfo = { host: connInfo.ip || host || null, port, secured }
    this.recordUpload('ready-to-use', upload, { connectionInfo })
    this.record('transfer-start', { artUuid, connectionInfo })
    sendOverSideSocket({
      lan: this.options.lan,
      connInfo,
      header: sideSocketHeader(upload.fileType, upload.imageData.length, connInfo.key),
      picture: upload.imageData,
      limits: this.limits,
      record: (phase, details) => this.record(phase, { artUuid, ...details }),
      left: () => (upload.hasLeft = true),
      signal: upload.sideTransfer.signal,
    }).catch((error: Error) => this.fail(upload, error))
  }

  /**
   * A TV tells everyone of every new picture, whoever has sent it. With our id it means ours. Any other may, unless the
   * TV is known to name uploads: where it lists pictures under their dates, its list tells, else the only upload that
   * waits for it on this connection is meant. While it isn't known yet whether the list tells, or whether a
   * confirmation with our id follows, that is given some time. Answers whether the picture is known as ours.
   */
  handleImageAdded(
    artUuid: string | null,
    { content_id, category_id }: TvAnswer,
    connection: UploadConnection,
    tvIp: string,
  ): boolean {
    const confirmation = {
      contentId: textOf(content_id) ?? undefined,
      categoryId: textOf(category_id) ?? undefined,
    }
    const named = this.pendingTransfers.get(artUuid ?? '')
    const isLate = this.ended.has(artUuid ?? '')
    if (named || isLate) this.namesUploads.set(tvAt(tvIp), true)
    if (named) {
      this.confirm(named, { ...confirmation, isCertain: true })
      return true
    }
    const namesUploads = this.namesUploads.get(tvAt(tvIp))
    if (namesUploads && !isLate) return false
    const pending = this.pendingOn(connection).filter((upload) => upload.tvIp === tvIp)
    for (const upload of pending) upload.announced.add(confirmation.contentId)
    const waiting = pending.filter((upload) => upload.hasLeft)
    if (this.dates.areListedBy(tvIp)) {
      // The connection first has to learn that its list is out of date.
      for (const upload of waiting) queueMicrotask(() => void this.lookFor(upload))
      return isLate
    }
    const [upload] = waiting
    if (!upload || waiting.length > 1 || !this.mayMean(artUuid, upload)) return isLate
    const isListKnown = upload.date === null || this.dates.areListedBy(tvIp) !== null
    // A TV that names somebody else's picture probably names ours, too.
    const mayNameOurs = artUuid !== null && namesUploads === undefined
    if (!isListKnown || mayNameOurs) {
      this.suppose(upload, { ...confirmation, isCertain: false })
      return false
    }
    this.confirm(upload, { ...confirmation, isCertain: false })
    return true
  }

  /** The TV answers an upload with an error. */
  handleRefusal(artUuid: string | null, errorCode: unknown): void {
    const upload = this.pendingTransfers.get(artUuid ?? '')
    if (!upload) return
    this.recordUpload('upload-refused', upload, { errorCode: errorCode ?? null })
    // What the TV has told of meanwhile is somebody else's.
    upload.supposed = undefined
    void this.fail(upload, new UploadRefusedError(errorCode))
  }

  /** Fails what waits on a connection that has closed, and answers how many uploads that were. */
  rejectAllPending(error: Error, connection: UploadConnection): number {
    const uploads = this.pendingOn(connection)
    for (const upload of uploads) {
      this.recordUpload('socket-closed', upload)
      this.giveUp(upload, error)
    }
    return uploads.length
  }

  getRecentUploadDiagnostics(): JsonObject[] {
    return this.recentUploadDiagnostics.slice(-REPORTED_DIAGNOSTICS)
  }

  async uploadToTV(imagePath: string, tv: TvRecord, connection: UploadConnection): Promise<TransferResult> {
    if (!connection.isConnected()) throw notConnectedError()
    const tvIp = connection.currentTv?.ip ?? tv.ip
    const imageData = await readFile(imagePath)
    const metadata = await this.options.images.getImageLibrary()(imagePath).metadata()
    const { width = null, height = null, format } = assertImageWithinLimits(metadata)
    const artUuid = randomUUID()
    const apiVersion = await this.resolveApiVersion(artUuid, connection)
    // The picture is meant for the TV that the connection was on.
    if (connection.currentTv?.ip !== tvIp) throw notConnectedError()
    const size = { width, height }
    const hash = createHash('sha256').update(imageData).digest('hex')
    const earlier = await this.findEarlier(hash, tvIp, connection)
    if (earlier) return { ...earlier, ...size }

    const sent = { tvIp, date: apiVersion === '0.97' ? null : this.dates.next(tvIp) }
    if (sent.date && this.dates.areListedBy(tvIp) !== false) await this.unconfirmed.add(sent, hash)
    const confirmation = await new Promise<Confirmation>((resolve, reject) => {
      const upload: PendingUpload = {
        ...sent,
        artUuid,
        imageData,
        hash,
        width,
        height,
        fileType: uploadFileType(format),
        apiVersion,
        transport: apiVersion === '0.97' ? 'ws-binary-0.97' : 'socket-d2d',
        connection,
        isTransferring: false,
        sideTransfer: new AbortController(),
        hasLeft: false,
        announced: new Set(),
        isHinted: false,
        isLooking: false,
        timer: setTimeout(() => {
          this.recordUpload('upload-timeout', upload)
          void this.fail(upload, new Error('Upload timeout - image was not confirmed by TV'))
        }, this.limits.uploadConfirmation),
        resolve,
        reject,
      }
      this.recordUpload('upload-start', upload, {
        tv: {
          name: tv.customName || tv.name || null,
          ip: tv.ip,
          modelName: tv.modelName || tv._detectedModel || null,
        },
        imagePath,
        fileSize: imageData.length,
        width,
        height,
        fileType: upload.fileType,
      })
      this.pendingTransfers.set(artUuid, upload)
      const send = upload.transport === 'socket-d2d' ? this.askForSocket(upload) : this.sendInOneFrame(upload)
      send.catch((error: Error) => this.fail(upload, error))
    })
    return { ...(await this.resultOf(sent, confirmation, connection)), ...size }
  }

  /** With the first picture for a TV in a run, its list shows whether a date names a piece there. */
  private async resultOf(
    sent: SentPicture,
    { contentId, categoryId, isCertain }: Confirmation,
    connection: UploadConnection,
  ): Promise<Omit<TransferResult, 'width' | 'height'>> {
    const listed =
      this.dates.areListedBy(sent.tvIp) === null
        ? await this.dates.findListed(sent, connection, { confirmation: { contentId, isCertain } })
        : null
    const id = listed?.content_id ?? contentId
    const areListed = this.dates.areListedBy(sent.tvIp)
    // Where the TV lists it only later, it will mostly do so under our date.
    const isByOurs = areListed || (areListed === null && isCertain && sent.date !== null)
    const version = isByOurs ? sent.date : await this.dates.dateByTv(sent.tvIp, id, connection)
    return {
      success: true,
      content_id: id,
      category_id: listed?.category_id ?? categoryId,
      image_date: sent.date,
      version,
    }
  }

  /** The same picture, when another attempt has brought it to the TV without a confirmation. */
  private async findEarlier(hash: string, tvIp: string, connection: UploadConnection) {
    for (const sent of this.unconfirmed.find(tvIp, hash)) {
      const listed = await this.dates.findListed(sent, connection)
      this.unconfirmed.remove(sent)
      if (!listed) continue
      const { content_id: contentId, category_id } = listed
      const confirmation = { contentId, categoryId: category_id ?? undefined, isCertain: true }
      return this.resultOf(sent, confirmation, connection)
    }
    return null
  }

  private async resolveApiVersion(artUuid: string, connection: UploadConnection): Promise<string | null> {
    try {
      return (await connection.getApiVersion()).trim() || null
    } catch (error) {
      this.record('api-version-error', { artUuid, error: messageOf(error) })
      return null
    }
  }

  private async askForSocket(upload: PendingUpload): Promise<void> {
    const { artUuid, fileType, imageData, connection, date } = upload
    const request = createSocketUploadCommand(artUuid, fileType, imageData.length, date!)
    await connection.sendRawMessage(artRequestEnvelope(request))
    this.recordUpload('upload-command-sent', upload, { request })
  }

  private async sendInOneFrame(upload: PendingUpload): Promise<void> {
    const { artUuid, fileType, imageData, connection } = upload
    const payload = createWsBinarySendImagePayload(artUuid, fileType, imageData)
    await connection.sendBinaryMessage(payload)
    upload.hasLeft = true
    const headerLength = payload.readUInt16BE()
    const sizes = { headerLength, payloadLength: payload.length, fileSize: imageData.length }
    this.recordUpload('upload-command-sent', upload, {
      request: { request: 'send_image', fileType, ...sizes },
    })
  }

  /** A late confirmation of an earlier upload means this one only when both sent the same picture. */
  private mayMean(artUuid: string | null, upload: PendingUpload): boolean {
    const earlier = this.ended.get(artUuid ?? '')
    return !earlier || earlier.hash === upload.hash
  }

  private suppose(upload: PendingUpload, confirmation: Confirmation): void {
    upload.supposed ??= confirmation
    upload.supposedTimer ??= setTimeout(() => {
      const tv = tvAt(upload.tvIp)
      if (!this.namesUploads.has(tv)) this.namesUploads.set(tv, false)
      this.confirm(upload, upload.supposed!)
    }, this.limits.uploadLook)
    // The connection first has to learn that its list is out of date.
    queueMicrotask(() => void this.lookFor(upload))
  }

  /** Once more after a while: the TV may list a picture only some time after it has told of it. */
  private async lookFor(upload: PendingUpload): Promise<void> {
    upload.isHinted = true
    if (upload.isLooking) return
    upload.isLooking = true
    clearTimeout(upload.lookTimer)
    while (upload.isHinted && this.isPending(upload)) {
      upload.isHinted = false
      // Another computer's may have the same date.
      const listed = await this.dates.findListed(upload, upload.connection, { among: upload.announced })
      if (listed) this.confirmListed(upload, listed)
    }
    upload.isLooking = false
    if (!this.isPending(upload)) return
    upload.lookTimer = setTimeout(() => void this.lookFor(upload), this.limits.uploadLook)
  }

  private isPending({ artUuid }: PendingUpload): boolean {
    return this.pendingTransfers.has(artUuid)
  }

  private confirmListed(upload: PendingUpload, { content_id: contentId, category_id }: TvArtItem): void {
    this.confirm(upload, { contentId, categoryId: category_id ?? undefined, isCertain: true })
  }

  private confirm(upload: PendingUpload, confirmation: Confirmation): void {
    const { contentId, categoryId } = confirmation
    if (this.isPending(upload)) this.recordUpload('image-added', upload, { contentId, categoryId })
    this.unconfirmed.remove(upload)
    this.end(upload, () => upload.resolve(confirmation))
  }

  /** A picture that has left may have arrived all the same: the TV's list has the last word. */
  private async fail(upload: PendingUpload, error: Error): Promise<void> {
    if (!this.isPending(upload)) return
    const listed = upload.hasLeft ? await this.dates.findListed(upload, upload.connection) : null
    if (listed) this.confirmListed(upload, listed)
    else if (upload.supposed) this.confirm(upload, upload.supposed)
    else this.giveUp(upload, error)
  }

  private giveUp(upload: PendingUpload, error: Error): void {
    if (!upload.hasLeft) {
      // Without its art channel, a TV would still take the rest, beside that of the next attempt.
      upload.sideTransfer.abort()
      this.unconfirmed.remove(upload)
    }
    this.end(upload, () => upload.reject(error))
  }

  private pendingOn(connection: UploadConnection): PendingUpload[] {
    return [...this.pendingTransfers.values()].filter((upload) => upload.connection === connection)
  }

  /** The first end counts; an upload that has ended already stays as it is. */
  private end(upload: PendingUpload, settle: () => void): void {
    if (!this.pendingTransfers.delete(upload.artUuid)) return
    clearTimeout(upload.timer)
    clearTimeout(upload.lookTimer)
    clearTimeout(upload.supposedTimer)
    settle()
    const now = this.now()
    for (const [id, { at }] of this.ended) if (now - at >= REMEMBERED_MS) this.ended.delete(id)
    this.ended.set(upload.artUuid, { hash: upload.hash, at: now })
  }

  private recordUpload(phase: string, upload: PendingUpload, details: JsonObject = {}): void {
    const { artUuid, apiVersion, transport } = upload
    this.record(phase, { artUuid, apiVersion, transport, ...details })
  }

  private record(phase: string, details: JsonObject): void {
    this.recentUploadDiagnostics.push({ timestamp: new Date(this.now()).toISOString(), phase, ...details })
    this.recentUploadDiagnostics.splice(0, this.recentUploadDiagnostics.length - KEPT_DIAGNOSTICS)
  }
}
