import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import type { Lan } from '../../../platform/lan'
import type { TransferResult } from '../../../shared/bridge/sending'
import type { TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOrNull } from '../../../shared/tvName'
import type { PictureWork } from '../../images/process/pictureWork'
import { wrapArtRequest } from '../connection/messages/artRequests'
import type { JsonObject } from '../../../shared/jsonObject'
import { SentDates, type Confirmation, type SentPicture } from './sentDates'
import { SentPieceFinder } from './sentPieceFinder'
import { sendOverSideSocket } from './sendOverSideSocket'
import { defaultTimeLimits, type TvTimeLimits } from '../timeLimits'
import { UnconfirmedUploads, type UnconfirmedUpload } from './unconfirmedUploads'
import type { Upload, UploadConnection } from './upload'
import { UploadConfirmations } from './uploadConfirmations'
import { notConnectedError } from '../tvErrors'
import {
  createSocketUploadCommand,
  createWsBinarySendImagePayload,
  sideSocketHeader,
  uploadFileTypeForFormat,
} from './uploadMessages'

export interface ImageTransferOptions {
  lan: Lan
  images: Pick<PictureWork, 'readStoredSizeAndFormat' | 'readPixelsOfTinyCopy'>
  store: ConstructorParameters<typeof UnconfirmedUploads>[0]
  limits?: TvTimeLimits
  now?: () => number
}

const KEPT_DIAGNOSTICS = 20
const REPORTED_DIAGNOSTICS = 10
/** The pause before the TV's list is read again if it lacks a confirmed picture, as a fraction of `uploadLook`. */
const PAUSE_OF_LATE_LOOK = 1 / 5

/** Uploads picture files to TVs, several at once. Each upload belongs to one connection and one TV. */
export class ImageTransferService {
  /** TV connections report here which pieces are new, which pictures the TV has refused, and that they have closed. */
  readonly confirmations: UploadConfirmations
  private readonly unconfirmed: UnconfirmedUploads
  private readonly recentUploadDiagnostics: JsonObject[] = []
  private readonly dates: SentDates
  private readonly pieces: SentPieceFinder
  private readonly limits: TvTimeLimits
  private readonly now: () => number

  constructor(private readonly options: ImageTransferOptions) {
    this.limits = options.limits ?? defaultTimeLimits
    this.now = options.now ?? Date.now
    this.dates = new SentDates(this.now)
    this.pieces = new SentPieceFinder(this.dates, options.images, this.limits)
    this.unconfirmed = new UnconfirmedUploads(options.store)
    const { dates, pieces, unconfirmed, limits, now } = this
    const record = this.recordUpload.bind(this)
    this.confirmations = new UploadConfirmations({ dates, pieces, unconfirmed, limits, now, record })
  }

  /**
   * Sends a picture to the address where the TV is waiting for it. TVs may send this address twice; the second one is
   * ignored.
   */
  handleReadyToUse(artUuid: string | null, connInfo: JsonObject): void {
    const upload = this.confirmations.pendingUpload(artUuid)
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
    }).catch((error: Error) => this.confirmations.rejectUnlessArrived(upload, error))
  }

  getRecentUploadDiagnostics(): JsonObject[] {
    return this.recentUploadDiagnostics.slice(-REPORTED_DIAGNOSTICS)
  }

  /**
   * Uploads a picture file to a TV. Sends nothing if an earlier upload of this file has arrived without a confirmation.
   * Pass `knownSha256` if the file's hash is known already, so that a large picture isn't hashed twice. `saveResult`
   * has to save that the TV has the picture. If Orvella ends before that, the next upload finds the picture on the TV.
   */
  async uploadToTV(
    imagePath: string,
    tv: TvRecord,
    connection: UploadConnection,
    knownSha256?: string,
    saveResult: (result: TransferResult) => Promise<void> = async () => {},
  ): Promise<TransferResult> {
    if (!connection.hasOpenSocket()) throw notConnectedError()
    const tvKey = connection.getLastTvKey() ?? tvKeyOf(tv)!
    const imageData = await readFile(imagePath)
    const { width, height, format } = await this.options.images.readStoredSizeAndFormat(imagePath)
    const artUuid = randomUUID()
    const apiVersion = await this.resolveApiVersion(artUuid, connection)
    const size = { width, height }
    const hash = knownSha256 ?? createHash('sha256').update(imageData).digest('hex')
    const picture = { ...size, imageData }
    const earlier = await this.confirmations.findAndConfirmEarlierUpload(picture, hash, tvKey, connection)
    const finish = async (result: Omit<TransferResult, 'width' | 'height'>) => {
      await saveResult({ ...result, ...size })
      await this.unconfirmed.forgetRecordedUpload(tvKey, hash)
      return { ...result, ...size }
    }
    if (earlier)
      return finish(await this.readVersionAndBuildResult(earlier.sent, earlier.confirmation, connection))

    const sent = await this.storeAsUnconfirmed(tvKey, hash, apiVersion !== '0.97', connection)
    const upload: Upload = {
      ...sent,
      ...picture,
      artUuid,
      fileType: uploadFileTypeForFormat(format),
      apiVersion,
      transport: apiVersion === '0.97' ? 'ws-binary-0.97' : 'socket-d2d',
      connection,
      isTransferring: false,
      sideTransfer: new AbortController(),
      isFullySent: false,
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
    const confirmed = this.confirmations.registerAndWaitFor(upload)
    const send =
      upload.transport === 'socket-d2d' ? this.sendUploadRequest(upload) : this.sendRequestWithPicture(upload)
    send.catch((error: Error) => this.confirmations.rejectUnlessArrived(upload, error))
    const result = await this.readVersionAndBuildResult(sent, await confirmed, connection)
    if (result.content_id) await this.unconfirmed.markAsOtherPicture(tvKey, result.content_id)
    return finish(result)
  }

  /**
   * Stores before an upload how the picture can be found on the TV: by its date, or because its id is new. If Orvella
   * ends during the upload, the next attempt needs this.
   */
  private async storeAsUnconfirmed(
    tvKey: TvKey,
    hash: string,
    acceptsDates: boolean,
    connection: UploadConnection,
  ): Promise<UnconfirmedUpload> {
    const namesUploads = this.confirmations.hasTvNamedUploads(tvKey)
    const others = await this.pieces.pieceIdsBeforeUpload(tvKey, { acceptsDates, namesUploads }, connection)
    const date = acceptsDates ? this.dates.chooseDateToSend(tvKey, this.unconfirmed.latestDate(tvKey)) : null
    const listsDates = this.dates.tvListsSentDates(tvKey)
    const sent = { tvKey, hash, date, others, isDateListed: listsDates === true }
    // The date is stored only if the TV may list it, because a date that isn't listed can't be used to find the
    // picture.
    await this.unconfirmed.add(listsDates === false ? { ...sent, date: null } : sent)
    return sent
  }

  /**
   * Returns the result of a confirmed upload. If Orvella doesn't know yet whether the TV keeps the dates that are sent
   * along, this reads the TV's list to find out, and waits up to `uploadLook` if the TV doesn't list the picture yet.
   * The result's `version` is the date under which the TV lists the picture.
   */
  private async readVersionAndBuildResult(
    sent: SentPicture,
    { contentId, categoryId, isCertain, listedDate }: Confirmation,
    connection: UploadConnection,
  ): Promise<Omit<TransferResult, 'width' | 'height'>> {
    const isUnknown = () => this.dates.tvListsSentDates(sent.tvKey) === null
    const find = () =>
      this.dates.tryToFindPieceByDate(sent, connection, { confirmation: { contentId, isCertain } })
    const { uploadLook } = this.limits
    // Limits the time and not the number of attempts, because each takes very long if the TV doesn't send its list.
    const end = performance.now() + uploadLook
    let listed = isUnknown() ? await find() : null
    while (isUnknown() && isCertain && sent.date && performance.now() < end) {
      await pause(uploadLook * PAUSE_OF_LATE_LOOK)
      listed = await find()
    }
    const id = listed?.content_id ?? contentId
    const areListed = this.dates.tvListsSentDates(sent.tvKey)
    // Whether the TV lists the picture under the date that Orvella has sent. If the TV doesn't list the picture yet, it
    // probably will.
    const hasSentDate = areListed || (areListed === null && isCertain && sent.date !== null)
    const version = hasSentDate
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

  private async resolveApiVersion(artUuid: string, connection: UploadConnection): Promise<string | null> {
    try {
      return (await connection.art.getApiVersionOrAssumed()).trim() || null
    } catch (error) {
      this.record('api-version-error', { artUuid, error: messageOf(error) })
      return null
    }
  }

  private async sendUploadRequest(upload: Upload): Promise<void> {
    const { artUuid, fileType, imageData, connection, date } = upload
    const request = createSocketUploadCommand(artUuid, fileType, imageData.length, date!)
    await connection.sendRawMessage(wrapArtRequest(request))
    this.recordUpload('upload-command-sent', upload, { request })
  }

  private async sendRequestWithPicture(upload: Upload): Promise<void> {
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

  private recordUpload(phase: string, upload: Upload, details: JsonObject = {}): void {
    const { artUuid, apiVersion, transport } = upload
    this.record(phase, { artUuid, apiVersion, transport, ...details })
  }

  private record(phase: string, details: JsonObject): void {
    this.recentUploadDiagnostics.push({ timestamp: new Date(this.now()).toISOString(), phase, ...details })
    this.recentUploadDiagnostics.splice(0, this.recentUploadDiagnostics.length - KEPT_DIAGNOSTICS)
  }
}
