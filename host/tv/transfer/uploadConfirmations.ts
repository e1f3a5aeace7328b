import type { TvAnswer, TvArtItem } from '../../../shared/bridge/tv'
import { codedError } from '../../../shared/errorCodes'
import { stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import type { TvKey } from '../../../shared/tvKeys'
import type { TvTimeLimits } from '../timeLimits'
import { UploadRefusedError } from '../tvRefusals'
import type { SoughtPicture } from './findPieceByThumbnail'
import type { Confirmation, SentDates, SentPicture } from './sentDates'
import type { PieceSource, SentPieceFinder } from './sentPieceFinder'
import type { UnconfirmedUploads } from './unconfirmedUploads'
import type { Upload, UploadConnection } from './upload'

interface ConfirmationContext {
  dates: SentDates
  pieces: SentPieceFinder
  unconfirmed: UnconfirmedUploads
  limits: Pick<TvTimeLimits, 'uploadConfirmation' | 'uploadLook'>
  now(): number
  record(phase: string, upload: Upload, details?: JsonObject): void
}

/** An upload that has neither been confirmed nor failed. */
interface PendingUpload {
  upload: Upload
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
   * it is the picture.
   */
  supposed?: Confirmation
  supposedTimer?: NodeJS.Timeout
  timer: NodeJS.Timeout
  resolve(confirmation: Confirmation): void
  reject(error: Error): void
}

const REMEMBERED_MS = 300_000

/**
 * Finds out whether uploaded pictures have arrived, and which pieces on the TV they are. Only the TV that a picture was
 * sent to can confirm it, by a message or by its art list.
 */
export class UploadConfirmations {
  private readonly pending = new Map<string, PendingUpload>()
  /**
   * The uploads that have ended recently, by id. If the TV confirms such an upload late, this also confirms a new
   * upload of the same file.
   */
  private readonly ended = new Map<string, { hash: string; at: number }>()
  /**
   * The TVs whose confirmations contain the ids of uploads. If such a TV sends a confirmation without one of Orvella's
   * ids, it is about another device's picture.
   */
  private readonly tvsNamingUploads = new Set<TvKey>()

  constructor(private readonly context: ConfirmationContext) {}

  /**
   * Resolves when the upload is confirmed, and rejects if it fails. Call this before anything is sent, because the TV
   * may answer at once.
   */
  registerAndWaitFor(upload: Upload): Promise<Confirmation> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.context.record('upload-timeout', upload)
        const message = 'Upload timeout - image was not confirmed by TV'
        void this.rejectUnlessArrived(upload, codedError('UPLOAD_TIMEOUT', message))
      }, this.context.limits.uploadConfirmation)
      const reported = new Set<string | undefined>()
      const state = { reported, isLookDue: false, isLooking: false, timer }
      this.pending.set(upload.artUuid, { upload, ...state, resolve, reject })
    })
  }

  /**
   * Confirms the upload that a TV's message about a new piece belongs to. All clients get this message, so the piece
   * may be another device's picture:
   * - If the message has the id of an upload, this upload is confirmed.
   * - If the message has no upload id, but this TV always sends one, the message is ignored.
   * - In all other cases, Orvella looks for its picture in the TV's list, which may show it late. If the TV isn't known
   *   to list pictures under Orvella's dates, Orvella finally assumes that the new piece is its picture.
   *
   * `isCertainlyOurs` is true only if the piece was sent by this computer.
   */
  handleImageAdded(
    artUuid: string | null,
    { content_id, category_id }: TvAnswer,
    connection: UploadConnection,
    tvKey: TvKey,
  ): { isCertainlyOurs: boolean } {
    const confirmation = {
      contentId: stringOrNull(content_id) ?? undefined,
      categoryId: stringOrNull(category_id) ?? undefined,
    }
    const named = this.pending.get(artUuid ?? '')
    const late = this.ended.get(artUuid ?? '')
    const isLate = late !== undefined
    if (named || isLate) this.tvsNamingUploads.add(tvKey)
    if (named) {
      this.confirm(named, { ...confirmation, isCertain: true })
      return { isCertainlyOurs: true }
    }
    if (this.tvsNamingUploads.has(tvKey) && !isLate) return { isCertainlyOurs: false }
    // A late confirmation of an earlier upload confirms only a new upload of the same picture.
    const waiting = this.pendingUploadsOn(connection).filter(
      ({ upload }) => upload.isFullySent && (!isLate || late.hash === upload.hash),
    )
    const listsDates = this.context.dates.tvListsSentDates(tvKey)
    // Without dates, it isn't certain to which of several uploads the new piece belongs.
    if (!listsDates && waiting.length > 1) return { isCertainlyOurs: isLate }
    for (const pending of waiting) {
      pending.reported.add(confirmation.contentId)
      if (!listsDates) this.confirmAfterPause(pending, { ...confirmation, isCertain: false })
      // A message with an unknown id may be about a picture that another computer has sent with the same date. So the
      // first upload to a TV waits for its own confirmation before Orvella searches by date.
      if (artUuid && !isLate && !listsDates) this.searchLater(pending)
      // The search starts a moment later, so that the caller can first discard the connection's cached list.
      else queueMicrotask(() => void this.searchInTvList(pending))
    }
    return { isCertainlyOurs: isLate }
  }

  /**
   * Confirms the upload after a while, unless something clearer is found out before. If the TV has reported several
   * pieces, some are another device's, and only the TV's list can tell which one is the picture.
   */
  private confirmAfterPause(pending: PendingUpload, confirmation: Confirmation): void {
    pending.supposed = confirmation
    clearTimeout(pending.supposedTimer)
    if (pending.reported.size > 1) return
    const { uploadLook } = this.context.limits
    pending.supposedTimer = setTimeout(() => this.confirm(pending, confirmation), uploadLook)
  }

  /**
   * Looks for the picture in the TV's list. Repeats this until the upload ends, because some TVs list new pieces late.
   */
  private async searchInTvList(pending: PendingUpload): Promise<void> {
    const { upload, reported } = pending
    pending.isLookDue = true
    if (pending.isLooking) return
    pending.isLooking = true
    clearTimeout(pending.lookTimer)
    while (pending.isLookDue && this.isPending(upload)) {
      pending.isLookDue = false
      const listed = await this.context.pieces.findReportedIfCertain(upload, reported, upload.connection)
      if (listed) this.confirm(pending, confirmationOf(listed))
    }
    pending.isLooking = false
    pending.lookTimer = undefined
    if (this.isPending(upload)) this.searchLater(pending)
  }

  private searchLater(pending: PendingUpload): void {
    pending.lookTimer ??= setTimeout(() => void this.searchInTvList(pending), this.context.limits.uploadLook)
  }

  private confirm(pending: PendingUpload, confirmation: Confirmation): void {
    const { upload } = pending
    // If the upload has failed meanwhile, the picture stays unconfirmed, so that the next attempt finds it on the TV.
    if (!this.isPending(upload)) return
    const { contentId, categoryId } = confirmation
    this.context.record('image-added', upload, { contentId, categoryId })
    this.context.unconfirmed.setAsideUntilRecorded(upload)
    this.endUpload(pending, () => pending.resolve(confirmation))
  }

  /**
   * Ends the upload that an error message of the TV is about, usually as refused. If the picture has arrived
   * nevertheless, the upload succeeds. Does nothing if the message is about another request.
   */
  handleErrorFromTv(artUuid: string | null, errorCode: unknown): void {
    const pending = this.pending.get(artUuid ?? '')
    if (!pending) return
    this.context.record('upload-refused', pending.upload, { errorCode: errorCode ?? null })
    // The TV has refused this picture, so the new piece that it has reported is another device's.
    pending.supposed = undefined
    void this.rejectUnlessArrived(pending.upload, new UploadRefusedError(errorCode))
  }

  /**
   * Ends an upload after an error. If the TV's messages or its list show that the picture has arrived, the upload still
   * succeeds. Otherwise, it is rejected.
   */
  async rejectUnlessArrived(upload: Upload, error: Error): Promise<void> {
    const pending = this.pending.get(upload.artUuid)
    if (!pending) return
    const listed = upload.isFullySent
      ? await this.context.dates.tryToFindPieceByDate(upload, upload.connection)
      : null
    if (listed) this.confirm(pending, confirmationOf(listed))
    else if (pending.supposed) this.confirm(pending, pending.supposed)
    else this.rejectUpload(pending, error)
  }

  /** Rejects all uploads on a connection that has closed. */
  rejectUploadsOn(connection: UploadConnection, error: Error): void {
    for (const pending of this.pendingUploadsOn(connection)) {
      this.context.record('socket-closed', pending.upload)
      this.rejectUpload(pending, error)
    }
  }

  private rejectUpload(pending: PendingUpload, error: Error): void {
    const { upload } = pending
    if (!upload.isFullySent) {
      // Without this, the TV would still receive the rest of the picture, and would have it twice after the next
      // attempt.
      upload.sideTransfer.abort()
      this.context.unconfirmed.removeInMemory(upload)
    }
    this.endUpload(pending, () => pending.reject(error))
  }

  /** Settles an upload. Does nothing if it has already ended. */
  private endUpload(pending: PendingUpload, settle: () => void): void {
    const { artUuid, hash } = pending.upload
    if (!this.pending.delete(artUuid)) return
    clearTimeout(pending.timer)
    clearTimeout(pending.lookTimer)
    clearTimeout(pending.supposedTimer)
    settle()
    const now = this.context.now()
    for (const [id, { at }] of this.ended) if (now - at >= REMEMBERED_MS) this.ended.delete(id)
    this.ended.set(artUuid, { hash, at: now })
  }

  /**
   * Finds the picture on the TV if an earlier upload has arrived without a confirmation, so that it isn't sent twice.
   * Throws if the TV's list can't be read, because the picture may be on the TV.
   */
  async findAndConfirmEarlierUpload(
    picture: SoughtPicture,
    hash: string,
    tvKey: TvKey,
    connection: PieceSource,
  ): Promise<{ sent: SentPicture; confirmation: Confirmation } | null> {
    const { pieces, unconfirmed } = this.context
    for (const sent of unconfirmed.find(tvKey, hash)) {
      const listed = await pieces.findUnconfirmed(sent, picture, connection)
      if (listed) {
        unconfirmed.setAsideUntilRecorded(sent)
        return { sent, confirmation: confirmationOf(listed) }
      }
      unconfirmed.removeInMemory(sent)
    }
    return null
  }

  /** The upload with this id. Undefined if it has ended. */
  pendingUpload(artUuid: string | null): Upload | undefined {
    return this.pending.get(artUuid ?? '')?.upload
  }

  hasUploadsOn(connection: UploadConnection): boolean {
    return this.pendingUploadsOn(connection).length > 0
  }

  /**
   * True if this TV's confirmations are known to contain the upload's id. One without an id of Orvella's is then about
   * another device's picture.
   */
  hasTvNamedUploads(tvKey: TvKey): boolean {
    return this.tvsNamingUploads.has(tvKey)
  }

  private isPending({ artUuid }: Upload): boolean {
    return this.pending.has(artUuid)
  }

  private pendingUploadsOn(connection: UploadConnection): PendingUpload[] {
    return [...this.pending.values()].filter(({ upload }) => upload.connection === connection)
  }
}

const confirmationOf = ({ content_id, category_id, image_date }: TvArtItem): Confirmation => ({
  contentId: content_id,
  categoryId: category_id ?? undefined,
  isCertain: true,
  listedDate: image_date,
})
