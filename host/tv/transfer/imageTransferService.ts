import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Lan } from '../../../platform/lan'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { TvAnswer, TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { assertImageWithinLimits, type ImageLibraryService } from '../../images/imageLibraryService'
import { artRequestEnvelope } from '../link/artRequests'
import { textOf, type JsonObject } from '../../../shared/jsonObject'
import { sendOverSideSocket } from './sideTransfer'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { notConnectedError } from '../tvErrors'
import {
  createSocketUploadCommand,
  createWsBinarySendImagePayload,
  formatDate,
  sideSocketHeader,
  uploadFileType,
  type UploadFileType,
} from './uploadMessages'

/** What a TV has confirmed. */
export type TransferResult = Omit<UploadResult, 'skippedDuplicate' | 'image_hash'>

/** What a transfer needs of the connection that it is sent over. */
export interface UploadConnection {
  readonly currentTv: TvRecord | null
  isConnected(): boolean
  getApiVersion(): Promise<string>
  sendRawMessage(message: object): Promise<void>
  sendBinaryMessage(bytes: Uint8Array): Promise<void>
  whileInUse<T>(reason: string, work: () => Promise<T>): Promise<T>
}

export interface ImageTransferOptions {
  lan: Lan
  images: Pick<ImageLibraryService, 'getImageLibrary'>
  limits?: TvTimeLimits
  now?: () => number
}

interface PendingUpload {
  artUuid: string
  imageData: Buffer
  width: number | null
  height: number | null
  fileType: UploadFileType
  apiVersion: string | null
  transport: 'socket-d2d' | 'ws-binary-0.97'
  connection: UploadConnection
  tvIp: string | undefined
  imageDate: string | null
  isTransferring: boolean
  timer: NodeJS.Timeout
  resolve(result: TransferResult): void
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
  private readonly ended = new Map<string, { picture: Fingerprint; at: number }>()
  private readonly recentUploadDiagnostics: JsonObject[] = []
  private readonly limits: TvTimeLimits
  private readonly now: () => number

  constructor(private readonly options: ImageTransferOptions) {
    this.limits = options.limits ?? defaultTimeLimits
    this.now = options.now ?? Date.now
  }

  uploadToTV(imagePath: string, tv: TvRecord, connection: UploadConnection): Promise<TransferResult> {
    return connection.whileInUse('upload', () => this.upload(imagePath, tv, connection))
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
    }).catch((error: Error) => this.end(upload, () => upload.reject(error)))
  }

  /**
   * Without an id that is pending, it can only mean the one upload that waits for this TV on this connection. Answers
   * whether it was one of ours.
   */
  handleImageAdded(
    artUuid: string | null,
    { content_id, category_id }: TvAnswer,
    connection: UploadConnection,
    tvIp: string,
  ): boolean {
    const upload = this.pendingTransfers.get(artUuid ?? '') ?? this.onlyPending(artUuid, connection, tvIp)
    if (!upload) return this.ended.has(artUuid ?? '')
    const { width, height, imageDate } = upload
    const contentId = textOf(content_id) ?? undefined
    const categoryId = textOf(category_id) ?? undefined
    this.recordUpload('image-added', upload, { contentId, categoryId })
    this.end(upload, () =>
      upload.resolve({
        success: true,
        content_id: contentId,
        category_id: categoryId,
        image_date: imageDate,
        width,
        height,
      }),
    )
    return true
  }

  /** Fails what waits on a connection that has closed, and answers how many uploads that were. */
  rejectAllPending(error: Error, connection: UploadConnection): number {
    const uploads = this.pendingOn(connection)
    for (const upload of uploads) {
      this.recordUpload('socket-closed', upload)
      this.end(upload, () => upload.reject(error))
    }
    return uploads.length
  }

  getRecentUploadDiagnostics(): JsonObject[] {
    return this.recentUploadDiagnostics.slice(-REPORTED_DIAGNOSTICS)
  }

  private async upload(
    imagePath: string,
    tv: TvRecord,
    connection: UploadConnection,
  ): Promise<TransferResult> {
    if (!connection.isConnected()) throw notConnectedError()
    const tvIp = connection.currentTv?.ip
    const imageData = await readFile(imagePath)
    const metadata = await this.options.images.getImageLibrary()(imageData).metadata()
    const { width = null, height = null, format } = assertImageWithinLimits(metadata)
    const artUuid = randomUUID()
    const apiVersion = await this.resolveApiVersion(artUuid, connection)
    // The picture is meant for the TV that the connection was on.
    if (connection.currentTv?.ip !== tvIp) throw notConnectedError()

    return new Promise((resolve, reject) => {
      const upload: PendingUpload = {
        artUuid,
        imageData,
        width,
        height,
        fileType: uploadFileType(format),
        apiVersion,
        transport: apiVersion === '0.97' ? 'ws-binary-0.97' : 'socket-d2d',
        connection,
        tvIp,
        imageDate: null,
        isTransferring: false,
        timer: setTimeout(() => {
          this.recordUpload('upload-timeout', upload)
          fail(new Error('Upload timeout - image was not confirmed by TV'))
        }, this.limits.uploadConfirmation),
        resolve,
        reject,
      }
      const fail = (error: Error) => this.end(upload, () => reject(error))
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
      send.catch(fail)
    })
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
    const { artUuid, fileType, imageData, connection } = upload
    upload.imageDate = formatDate(new Date(this.now()))
    const request = createSocketUploadCommand(artUuid, fileType, imageData.length, upload.imageDate)
    await connection.sendRawMessage(artRequestEnvelope(request))
    this.recordUpload('upload-command-sent', upload, { request })
  }

  private async sendInOneFrame(upload: PendingUpload): Promise<void> {
    const { artUuid, fileType, imageData, connection } = upload
    const payload = createWsBinarySendImagePayload(artUuid, fileType, imageData)
    await connection.sendBinaryMessage(payload)
    const headerLength = payload.readUInt16BE()
    const sizes = { headerLength, payloadLength: payload.length, fileSize: imageData.length }
    this.recordUpload('upload-command-sent', upload, {
      request: { request: 'send_image', fileType, ...sizes },
    })
  }

  private onlyPending(artUuid: string | null, connection: UploadConnection, tvIp: string) {
    const uploads = this.pendingOn(connection).filter((upload) => upload.tvIp === tvIp)
    const [upload] = uploads
    if (!upload || uploads.length > 1) return null
    const earlier = this.ended.get(artUuid ?? '')
    const isSamePicture = !earlier || earlier.picture.hash === new Fingerprint(upload.imageData).hash
    return isSamePicture ? upload : null
  }

  private pendingOn(connection: UploadConnection): PendingUpload[] {
    return [...this.pendingTransfers.values()].filter((upload) => upload.connection === connection)
  }

  /** The first end counts; an upload that has ended already stays as it is. */
  private end(upload: PendingUpload, settle: () => void): void {
    if (!this.pendingTransfers.delete(upload.artUuid)) return
    clearTimeout(upload.timer)
    settle()
    const now = this.now()
    for (const [id, { at }] of this.ended) if (now - at >= REMEMBERED_MS) this.ended.delete(id)
    this.ended.set(upload.artUuid, { picture: new Fingerprint(upload.imageData), at: now })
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

/** Lets go of the picture as soon as there is time to work out its hash. */
class Fingerprint {
  private known: string | null = null

  constructor(private bytes: Buffer | null) {
    setImmediate(() => this.hash)
  }

  get hash(): string {
    this.known ??= createHash('sha256').update(this.bytes!).digest('hex')
    this.bytes = null
    return this.known
  }
}
