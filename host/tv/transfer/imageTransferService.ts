import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Lan } from '../../../platform/lan'
import type { TransferResult } from '../../../shared/bridge/sending'
import type { TvAnswer, TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOrNull } from '../../../shared/tvName'
import type { PictureWork } from '../../images/pictureWork'
import type { SoughtPicture } from './findPieceByThumbnail'
import { wrapArtRequest } from '../connection/artRequests'
import type { ArtOnTv } from '../art/artOnTv'
import { stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import { SentDates, type Confirmation, type SentPicture } from './sentDates'
import { SentPieceFinder, type PieceSource } from './sentPieceFinder'
import { sendOverSideSocket } from './sendOverSideSocket'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { UnconfirmedUploads, type UnconfirmedUpload } from './unconfirmedUploads'
import { notConnectedError, UploadRefusedError } from '../tvErrors'
import {
  createSocketUploadCommand,
  createWsBinarySendImagePayload,
  sideSocketHeader,
  uploadFileType,
  type UploadFileType,
} from './uploadMessages'

/** The parts of a TV connection that uploads use. */
export interface UploadConnection extends PieceSource {
  art: Pick<ArtOnTv, 'getApiVersion' | 'getArtList'>
  getTvKey(): TvKey | null
  isConnected(): boolean
  sendRawMessage(message: object): Promise<void>
  sendBinaryMessage(bytes: Uint8Array): Promise<void>
}

export interface ImageTransferOptions {
  lan: Lan
  images: Pick<PictureWork, 'readPictureSizeAndFormat' | 'readTinyVersion'>
  store: ConstructorParameters<typeof UnconfirmedUploads>[0]
  limits?: TvTimeLimits
  now?: () => number
}

interface PendingUpload extends UnconfirmedUpload, SoughtPicture {
  artUuid: string
  fileType: UploadFileType
  apiVersion: string | null
  transport: 'socket-d2d' | 'ws-binary-0.97'
  connection: UploadConnection
  isTransferring: boolean
  sideTransfer: AbortController
  /** True once the whole picture has been written to the network. From this moment, the TV may have the picture. */
  isFullySent: boolean
  /**
   * The ids of the new pieces that the TV has reported since it got the picture, and that may be the picture. Contains
   * `undefined` if the TV has reported a piece without an id.
   */
  reported: Set<string | undefined>
  /** True if the TV's list has to be read, or read again, to find this picture. */
  isLookDue: boolean
  isLooking: boolean
  lookTimer?: NodeJS.Timeout
  /**
   * The last new piece that may be the uploaded picture. If nothing clearer is found out in time, Orvella assumes that
   * it is.
   */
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
 * Uploads picture files to TVs, several at once. Each upload belongs to one connection and one TV. Only this TV can
 * confirm it, by a message or by its art list.
 */
export class ImageTransferService {
  private readonly pendingTransfers = new Map<string, PendingUpload>()
  /**
   * The uploads that have ended recently, by id. If the TV confirms such an upload late, this also confirms a new
   * upload of the same file.
   */
  private readonly ended = new Map<string, { hash: string; at: number }>()
  private readonly unconfirmed: UnconfirmedUploads
  private readonly recentUploadDiagnostics: JsonObject[] = []
  private readonly dates: SentDates
  private readonly pieces: SentPieceFinder
  /**
   * The TVs whose confirmations contain the ids of uploads. If such a TV sends a confirmation without one of Orvella's
   * ids, it is about another device's picture.
   */
  private readonly tvsNamingUploads = new Set<TvKey>()
  private readonly limits: TvTimeLimits
  private readonly now: () => number

  constructor(private readonly options: ImageTransferOptions) {
    this.limits = options.limits ?? defaultTimeLimits
    this.now = options.now ?? Date.now
    this.dates = new SentDates(this.now)
    this.pieces = new SentPieceFinder(this.dates, options.images, this.limits)
    this.unconfirmed = new UnconfirmedUploads(options.store)
  }

  /**
   * Handles a TV's message that it is ready for a picture: sends the picture to the address in the message. TVs may
   * send this message twice; the second message is ignored.
   */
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
      fullySent: () => (upload.isFullySent = true),
      signal: upload.sideTransfer.signal,
    }).catch((error: Error) => this.fail(upload, error))
  }

  /**
   * Handles a TV's message about a new piece. All clients get this message, so the piece may be another device's
   * picture:
   * - If the message has the id of an upload, this upload is confirmed.
   * - If the message has no upload id, but this TV always sends one, the message is ignored.
   * - Otherwise, Orvella looks for its picture in the TV's list. The picture may not be there yet, so the message alone
   *   is no proof. It confirms an upload only if the list doesn't show the picture in time.
   *
   * Returns false if the piece is another device's, and also if this isn't known yet.
   */
  handleImageAdded(
    artUuid: string | null,
    { content_id, category_id }: TvAnswer,
    connection: UploadConnection,
    tvKey: TvKey,
  ): boolean {
    const confirmation = {
      contentId: stringOrNull(content_id) ?? undefined,
      categoryId: stringOrNull(category_id) ?? undefined,
    }
    const named = this.pendingTransfers.get(artUuid ?? '')
    const isLate = this.ended.has(artUuid ?? '')
    if (named || isLate) this.tvsNamingUploads.add(tvKey)
    if (named) {
      this.confirm(named, { ...confirmation, isCertain: true })
      return true
    }
    if (this.tvsNamingUploads.has(tvKey) && !isLate) return false
    const waiting = this.pendingOn(connection).filter(
      (upload) => upload.isFullySent && this.mayConfirm(artUuid, upload),
    )
    const listsDates = this.dates.tvListsSentDates(tvKey)
    // Without dates, the pictures of several uploads can't be told apart for certain.
    if (!listsDates && waiting.length > 1) return isLate
    for (const upload of waiting) {
      upload.reported.add(confirmation.contentId)
      if (!listsDates) this.suppose(upload, { ...confirmation, isCertain: false })
      // The search starts a moment later, so that the caller can first discard the connection's cached list.
      queueMicrotask(() => void this.lookFor(upload))
    }
    return isLate
  }

  /** Handles a TV's error message. If the message has the id of an upload, the TV has refused this upload. */
  handleRefusal(artUuid: string | null, errorCode: unknown): void {
    const upload = this.pendingTransfers.get(artUuid ?? '')
    if (!upload) return
    this.recordUpload('upload-refused', upload, { errorCode: errorCode ?? null })
    // The TV has refused this picture, so the new piece that it has reported is another device's.
    upload.supposed = undefined
    void this.fail(upload, new UploadRefusedError(errorCode))
  }

  /** Rejects all uploads on a connection that has closed, and returns their number. */
  rejectUploadsOn(connection: UploadConnection, error: Error): number {
    const uploads = this.pendingOn(connection)
    for (const upload of uploads) {
      this.recordUpload('socket-closed', upload)
      this.giveUp(upload, error)
    }
    return uploads.length
  }

  hasUploadsOn(connection: UploadConnection): boolean {
    return this.pendingOn(connection).length > 0
  }

  getRecentUploadDiagnostics(): JsonObject[] {
    return this.recentUploadDiagnostics.slice(-REPORTED_DIAGNOSTICS)
  }

  /**
   * Uploads a picture file to a TV. Pass the file's SHA-256 as `knownHash` if it is known already, so that a large
   * picture isn't hashed twice. `saveResult` has to save that the TV has the picture. If Orvella ends before that, the
   * next upload of the picture finds it on the TV.
   */
  async uploadToTV(
    imagePath: string,
    tv: TvRecord,
    connection: UploadConnection,
    knownHash?: string,
    saveResult: (result: TransferResult) => Promise<void> = async () => {},
  ): Promise<TransferResult> {
    if (!connection.isConnected()) throw notConnectedError()
    const tvKey = connection.getTvKey() ?? tvKeyOf(tv)!
    const imageData = await readFile(imagePath)
    const {
      width = null,
      height = null,
      format,
    } = await this.options.images.readPictureSizeAndFormat(imagePath)
    const artUuid = randomUUID()
    const apiVersion = await this.resolveApiVersion(artUuid, connection)
    const size = { width, height }
    const hash = knownHash ?? createHash('sha256').update(imageData).digest('hex')
    const earlier = await this.findUploadedEarlier({ ...size, imageData }, hash, tvKey, connection)
    const finish = async (result: Omit<TransferResult, 'width' | 'height'>) => {
      await saveResult({ ...result, ...size })
      await this.unconfirmed.noteRecorded(tvKey, hash)
      return { ...result, ...size }
    }
    if (earlier) return finish(earlier)

    const acceptsDates = apiVersion !== '0.97'
    const namesUploads = this.tvsNamingUploads.has(tvKey)
    const others = await this.pieces.pieceIdsBeforeUpload(tvKey, { acceptsDates, namesUploads }, connection)
    const date = acceptsDates ? this.dates.chooseDate(tvKey, this.unconfirmed.latestDate(tvKey)) : null
    const isDateListed = this.dates.tvListsSentDates(tvKey) === true
    const sent = { tvKey, hash, date, others, isDateListed }
    // The date is saved only if the TV may list it. Otherwise, it can't be used to find the picture.
    await this.unconfirmed.add({
      ...sent,
      ...(this.dates.tvListsSentDates(tvKey) === false && { date: null }),
    })
    const confirmation = await new Promise<Confirmation>((resolve, reject) => {
      const upload: PendingUpload = {
        ...sent,
        artUuid,
        imageData,
        ...size,
        fileType: uploadFileType(format),
        apiVersion,
        transport: apiVersion === '0.97' ? 'ws-binary-0.97' : 'socket-d2d',
        connection,
        isTransferring: false,
        sideTransfer: new AbortController(),
        isFullySent: false,
        reported: new Set(),
        isLookDue: false,
        isLooking: false,
        timer: setTimeout(() => {
          this.recordUpload('upload-timeout', upload)
          void this.fail(
            upload,
            codedError('UPLOAD_TIMEOUT', 'Upload timeout - image was not confirmed by TV'),
          )
        }, this.limits.uploadConfirmation),
        resolve,
        reject,
      }
      this.recordUpload('upload-start', upload, {
        tv: {
          name: tvNameOrNull(tv),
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
    const result = await this.resultOf(sent, confirmation, connection)
    if (result.content_id) await this.unconfirmed.markAsOtherPicture(tvKey, result.content_id)
    return finish(result)
  }

  /**
   * Returns the result of a confirmed upload. If Orvella doesn't know yet whether the TV keeps the dates that are sent
   * along, this reads the TV's list to find out. Dates that the TV keeps are used as versions.
   */
  private async resultOf(
    sent: SentPicture,
    { contentId, categoryId, isCertain, listedDate }: Confirmation,
    connection: UploadConnection,
  ): Promise<Omit<TransferResult, 'width' | 'height'>> {
    const listed =
      this.dates.tvListsSentDates(sent.tvKey) === null
        ? await this.dates.findPieceByDate(sent, connection, { confirmation: { contentId, isCertain } })
        : null
    const id = listed?.content_id ?? contentId
    const areListed = this.dates.tvListsSentDates(sent.tvKey)
    // Whether the TV lists the picture under the date that Orvella has sent. If the TV doesn't list the picture yet, it
    // probably will.
    const isByOurs = areListed || (areListed === null && isCertain && sent.date !== null)
    const version = isByOurs
      ? sent.date
      : listedDate || (await this.dates.readListedDate(sent.tvKey, id, connection))
    return {
      success: true,
      content_id: id,
      category_id: listed?.category_id ?? categoryId,
      image_date: sent.date,
      version,
    }
  }

  /**
   * Finds the picture on the TV if an earlier upload has arrived without a confirmation, so that it isn't sent twice.
   * Throws if the TV's list can't be read, because the picture may be on the TV.
   */
  private async findUploadedEarlier(
    picture: SoughtPicture,
    hash: string,
    tvKey: TvKey,
    connection: UploadConnection,
  ) {
    for (const sent of this.unconfirmed.find(tvKey, hash)) {
      const listed = await this.pieces.findUnconfirmed(sent, picture, connection)
      if (!listed) {
        this.unconfirmed.remove(sent)
        continue
      }
      this.unconfirmed.confirm(sent)
      return this.resultOf(sent, confirmationOf(listed), connection)
    }
    return null
  }

  private async resolveApiVersion(artUuid: string, connection: UploadConnection): Promise<string | null> {
    try {
      return (await connection.art.getApiVersion()).trim() || null
    } catch (error) {
      this.record('api-version-error', { artUuid, error: messageOf(error) })
      return null
    }
  }

  private async askForSocket(upload: PendingUpload): Promise<void> {
    const { artUuid, fileType, imageData, connection, date } = upload
    const request = createSocketUploadCommand(artUuid, fileType, imageData.length, date!)
    await connection.sendRawMessage(wrapArtRequest(request))
    this.recordUpload('upload-command-sent', upload, { request })
  }

  private async sendInOneFrame(upload: PendingUpload): Promise<void> {
    const { artUuid, fileType, imageData, connection } = upload
    const payload = createWsBinarySendImagePayload(artUuid, fileType, imageData)
    await connection.sendBinaryMessage(payload)
    upload.isFullySent = true
    const headerLength = payload.readUInt16BE()
    const sizes = { headerLength, payloadLength: payload.length, fileSize: imageData.length }
    this.recordUpload('upload-command-sent', upload, {
      request: { request: 'send_image', fileType, ...sizes },
    })
  }

  /**
   * False if the id belongs to an earlier upload of another picture, because the TV's message is then a late
   * confirmation of that upload.
   */
  private mayConfirm(artUuid: string | null, upload: PendingUpload): boolean {
    const earlier = this.ended.get(artUuid ?? '')
    return !earlier || earlier.hash === upload.hash
  }

  /**
   * Confirms the upload after a while, unless something clearer is found out before. If the TV has reported several
   * pieces, some are another device's, and only the TV's list can tell which one is the picture.
   */
  private suppose(upload: PendingUpload, confirmation: Confirmation): void {
    upload.supposed = confirmation
    clearTimeout(upload.supposedTimer)
    if (upload.reported.size > 1) return
    upload.supposedTimer = setTimeout(() => this.confirm(upload, confirmation), this.limits.uploadLook)
  }

  /**
   * Looks for the picture in the TV's list. Repeats this until the upload ends, because some TVs list new pieces late.
   */
  private async lookFor(upload: PendingUpload): Promise<void> {
    upload.isLookDue = true
    if (upload.isLooking) return
    upload.isLooking = true
    clearTimeout(upload.lookTimer)
    while (upload.isLookDue && this.isPending(upload)) {
      upload.isLookDue = false
      const listed = await this.pieces.findReported(upload, upload.reported, upload.connection)
      if (listed) this.confirm(upload, confirmationOf(listed))
    }
    upload.isLooking = false
    if (!this.isPending(upload)) return
    upload.lookTimer = setTimeout(() => void this.lookFor(upload), this.limits.uploadLook)
  }

  private isPending({ artUuid }: PendingUpload): boolean {
    return this.pendingTransfers.has(artUuid)
  }

  private confirm(upload: PendingUpload, confirmation: Confirmation): void {
    // If the upload has failed meanwhile, the picture stays unconfirmed, so that the next attempt finds it on the TV.
    if (!this.isPending(upload)) return
    const { contentId, categoryId } = confirmation
    this.recordUpload('image-added', upload, { contentId, categoryId })
    this.unconfirmed.confirm(upload)
    this.end(upload, () => upload.resolve(confirmation))
  }

  /**
   * Ends an upload after an error. If the TV's messages or its list show that the picture has arrived, the upload still
   * succeeds. Otherwise, it is rejected.
   */
  private async fail(upload: PendingUpload, error: Error): Promise<void> {
    if (!this.isPending(upload)) return
    const listed = upload.isFullySent ? await this.dates.findPieceByDate(upload, upload.connection) : null
    if (listed) this.confirm(upload, confirmationOf(listed))
    else if (upload.supposed) this.confirm(upload, upload.supposed)
    else this.giveUp(upload, error)
  }

  private giveUp(upload: PendingUpload, error: Error): void {
    if (!upload.isFullySent) {
      // Without this, the TV would still receive the rest of the picture, and would have it twice after the next
      // attempt.
      upload.sideTransfer.abort()
      this.unconfirmed.remove(upload)
    }
    this.end(upload, () => upload.reject(error))
  }

  private pendingOn(connection: UploadConnection): PendingUpload[] {
    return [...this.pendingTransfers.values()].filter((upload) => upload.connection === connection)
  }

  /** Settles an upload. Does nothing if it has already ended. */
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

const confirmationOf = ({ content_id, category_id, image_date }: TvArtItem): Confirmation => ({
  contentId: content_id,
  categoryId: category_id ?? undefined,
  isCertain: true,
  listedDate: image_date,
})
