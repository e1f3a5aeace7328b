import type { Artwork } from '../../shared/artwork'
import type { SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import type { TransferResult, UploadResult } from '../../shared/bridge/sending'
import type { TvRecord } from '../../shared/bridge/tv'
import { codedError, hasCode } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { Pushes } from '../window/pushes'
import type { PictureWork } from '../images/process/pictureWork'
import { computeFileHash } from '../storage/fileHash'
import type { FileSystemService } from '../storage/fileSystemService'
import type { ImageTransferService } from '../tv/transfer/imageTransferService'
import type { TvConnection } from '../tv/connection/tvConnection'
import type { TvConnections } from '../tv/tvConnections'
import { TvUnreachableError } from '../tv/tvErrors'
import type { WakeReason } from '../tv/wakeReason'
import { DuplicateFinder, type ReadSize } from './duplicateFinder'
import { addPurpose, type Purpose, type Purposes } from './purposes'
import type { TvThumbnailCache } from '../tv/art/thumbnails/tvThumbnailCache'
import type { SentArtReconciler } from './sentArt/sentArtReconciler'
import type { SentArtCloudSync } from './sentArt/sentArtCloudSync'
import type { SentArtRecord } from './sentArt/sentArtRecord'
import type { SentFilesOfComputers } from './sentFilesOfComputers'
import type { LedgerEntry, UploadLedger } from './uploadLedger'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'

interface Context {
  uploadLedger: UploadLedger
  sentFilesOfComputers: Pick<SentFilesOfComputers, 'readOfOthers'>
  sentArt: SentArtRecord
  sentArtReconciler: Pick<SentArtReconciler, 'notifyWindowSoon'>
  sentArtCloudSync: Pick<SentArtCloudSync, 'findUnframedPiecesListedByAccount'>
  transfers: Pick<ImageTransferService, 'uploadToTV'>
  images: Pick<PictureWork, 'readStoredSizeAndFormat' | 'createThumbnailOfPortraitPanelFile'>
  files: Pick<FileSystemService, 'isMasBuild' | 'isSandboxSafePath' | 'copyToTemp' | 'deleteTemp'>
  thumbnails: Pick<TvThumbnailCache, 'saveOrvellaPreview'>
  tvConnections: Pick<TvConnections, 'keyOf' | 'reach' | 'savedRecordOrGiven' | 'to'>
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
}

export interface SendOptions {
  /** Why the TV may be woken for the picture. By default, a TV that somebody has switched off stays off. */
  wakeReason?: WakeReason | null
  artwork?: Artwork | null
  /**
   * Where the picture came from, if `artwork` is missing, for example for one TV's part of a picture that spans a wall.
   * Scenes need this to send it again.
   */
  source?: SceneItemSource | null
  /** The collection whose sync sends the picture. Null if the picture is sent on its own. */
  purpose?: Purpose | null
  /**
   * If the picture replaces an old copy on the TV: the purposes for which the old copy was sent. They are kept for the
   * new piece.
   */
  formerPurposes?: Purposes | null
  /**
   * The greatest number of attempts. The default is 1, so that the user sees an error soon. If the connection to the
   * TV's art application was lost, there are at least two attempts.
   */
  attempts?: number
  /** True if the user wants to send the picture although the TV has it already. */
  isAgain?: boolean
  /** Called before each attempt. If it returns true, the picture isn't sent, and the send throws. */
  shouldAbort?: () => boolean
}

interface Sending extends Pick<SendOptions, 'artwork' | 'source' | 'purpose' | 'formerPurposes' | 'isAgain'> {
  /** The hash of the file that the caller has given. */
  hash: string
  tv: TvRecord
  connection: TvConnection
}

/** Sends picture files to TVs, and skips those that the TV already has. Orvella sends all pictures with this class. */
export class PictureUploads {
  private readonly duplicates: DuplicateFinder
  /** Each TV gets one picture at a time, because some TVs confirm a picture without saying which one. */
  private readonly queues = new Map<TvKey, SerialQueue>()

  constructor(private readonly context: Context) {
    const { uploadLedger, sentArtCloudSync, sentArt, sentFilesOfComputers } = context
    this.duplicates = new DuplicateFinder(uploadLedger, sentArtCloudSync, sentArt, sentFilesOfComputers)
  }

  /**
   * Sends a picture, unless the TV has it already. Connects the TV first if necessary. This method repeats failed
   * attempts itself, so callers must not repeat them.
   */
  async sendUnlessOnTv(
    imagePath: string,
    tv: TvRecord,
    { wakeReason = null, attempts = 1, shouldAbort = () => false, ...sending }: SendOptions = {},
  ): Promise<UploadResult> {
    const { tvConnections } = this.context
    return this.withReadablePath(imagePath, async (path) => {
      const hash = await computeFileHash(path)
      for (let attempt = 1; ; attempt++) {
        // Each attempt waits for its own turn, so that other callers' pictures can be sent between two attempts.
        const result = await this.queueOf(tv).run(async () => {
          if (shouldAbort()) throw codedError('SYNC_CANCELLED', 'Sync cancelled')
          // If the TV can't be reached, this throws, and there is no further attempt,
          // because `reach` has already waited for the TV.
          await tvConnections.reach(tv, wakeReason)
          const sendOnce = async () => {
            const saved = tvConnections.savedRecordOrGiven(tv)
            const connection = tvConnections.to(tv)
            return this.sendOnce(path, { ...sending, hash, tv: saved, connection })
          }
          return sendOnce().catch((error: unknown) => {
            if (attempt >= attemptsFor(error, attempts) || shouldAbort()) throw error
            console.warn('An upload is tried again:', { attempt, message: messageOf(error) })
          })
        })
        if (result) return result
      }
    })
  }

  private queueOf(tv: TvRecord): SerialQueue {
    const tvKey = this.context.tvConnections.keyOf(tv)
    const queue = this.queues.get(tvKey) ?? new SerialQueue()
    this.queues.set(tvKey, queue)
    return queue
  }

  private async sendOnce(imagePath: string, sending: Sending): Promise<UploadResult> {
    const { hash, tv } = sending
    if (sending.isAgain) sending.formerPurposes = await this.context.uploadLedger.getEntry(tv, hash)
    const duplicate = sending.isAgain ? null : await this.findAndRecordDuplicate(imagePath, sending)
    if (duplicate) return duplicate

    // If Orvella ever gets a setting that changes the pictures for all TVs, apply it here: make a changed copy of the
    // file, and transfer the copy. The given file may be the only copy of a photo, and the hash must stay that of the
    // given file, because collections recognise their photos by it.
    const transfer = await this.transferAndRecord(imagePath, sending)
    return { ...transfer, skippedDuplicate: false, image_hash: hash }
  }

  /** Sends the file to the TV and records it. If the file is for an upright panel, also makes its thumbnail. */
  private transferAndRecord(file: string, sending: Sending): Promise<TransferResult> {
    const { hash, tv, connection } = sending
    return this.context.transfers
      .uploadToTV(file, tv, connection, hash, async (result) => {
        // The thumbnail must be finished before this method returns, because the caller may then delete the file.
        await this.savePortraitThumbnail(file, tv, result)
        await this.recordTransfer(sending, result)
      })
      .catch(async (error: unknown) => {
        // If the TV hangs, throws `TvUnreachableError`. This error ends a batch or a sync, so that its other pictures
        // don't each wait for minutes.
        const isHanging = hasCode(error, 'UPLOAD_TIMEOUT') && (await connection.dropIfHanging()).isHanging
        if (isHanging) throw new TvUnreachableError(tv.ip)
        throw error
      })
  }

  private async findAndRecordDuplicate(imagePath: string, sending: Sending): Promise<UploadResult | null> {
    const { hash, tv, connection, purpose = null } = sending
    const { uploadLedger, images } = this.context
    const readSize = () => images.readStoredSizeAndFormat(imagePath).catch(() => null)
    const known = await unlessUnavailable('Failed to validate duplicate entry', () =>
      this.duplicates.findUploadedFileOrRemoveEntry(tv, hash, readSize, connection),
    )
    const copy = known ? null : await this.findPieceFromOtherComputer(sending, readSize)
    const entry = known ?? copy
    if (!entry?.contentId) return null
    const wantedAt = new Date().toISOString()
    if (copy) await uploadLedger.saveEntry(tv, hash, { ...copy, ...addPurpose(purpose, copy), wantedAt })
    else await uploadLedger.addPurposesOfSkippedPictures(tv, [{ hash, purpose }])
    await this.recordPresent(sending, entry, copy !== null)
    return {
      success: true,
      skippedDuplicate: true,
      content_id: entry.contentId,
      category_id: entry.categoryId,
      ...(entry.version && { version: entry.version }),
      image_hash: hash,
    }
  }

  /** Returns the picture's piece if another computer has sent it, and the TV still has it. */
  private async findPieceFromOtherComputer(
    { hash, tv, artwork = null, connection, purpose, formerPurposes }: Sending,
    readSize: ReadSize,
  ): Promise<LedgerEntry | null> {
    // At its start, a sync has already checked whether other computers have sent its unchanged files or the pieces that
    // it replaces, and it may have deleted such pieces since. Files that are only made during the sync, such as those
    // for an upright TV, haven't been checked yet.
    const wasLookedFor = purpose && (formerPurposes || artwork?.fileHash === hash)
    const shared =
      artwork?.localPath && !wasLookedFor
        ? await unlessUnavailable('Failed to check what other computers have sent', () =>
            this.duplicates.findPieceFromSharedLibrary(tv, hash, readSize, connection),
          )
        : null
    return (
      shared ??
      unlessUnavailable("Failed to check the account's record", () =>
        this.duplicates.findUnframedPieceFromOtherDevice(tv, artwork, readSize, connection),
      )
    )
  }

  private async recordTransfer(sending: Sending, transfer: TransferResult): Promise<void> {
    const { hash, tv, connection, purpose = null, formerPurposes = null } = sending
    const { content_id: contentId, category_id, version, width, height } = transfer
    if (!contentId) return
    const { uploadLedger, sentArt, tvConnections, pushes } = this.context
    const uploadedAt = new Date().toISOString()
    const entry = { contentId, categoryId: category_id ?? null, uploadedAt, ...(version && { version }) }
    // The TV may have given the new piece the id of a deleted one, so old records with this id are removed.
    await uploadLedger.removeByContentId(tv, contentId)
    await sentArt.removeRecordOfReusedId(tv, contentId)
    await uploadLedger.saveEntry(tv, hash, { ...entry, ...addPurpose(purpose, formerPurposes) })
    const listed = { content_id: contentId, category_id, image_date: version, width, height }
    connection.art.addCachedArtListItem(listed)
    await this.recordPresent(sending, entry, false)
    // When the TV reported the new piece, the window loaded the TV's art list. The host's cached list may not have
    // contained the piece yet, so this event makes the window load the list again.
    pushes.toMainOrOnboardingWindow('walls.onArtChanged', { tvKey: tvConnections.keyOf(tv), pieces: [] })
  }

  private async recordPresent(
    { tv, artwork, source, hash }: Sending,
    { contentId, categoryId, uploadedAt, version }: LedgerEntry,
    fromCloud: boolean,
  ): Promise<void> {
    if (source) await this.context.uploadLedger.addSourceToEntry(tv, hash, source)
    if (!artwork) return
    const piece = { contentId, categoryId, lastSentAt: uploadedAt, version, fromCloud }
    // Collections contain copies of imported photos. These copies are recognised by the hash of the sent file.
    await this.context.sentArt.recordPresent({ ...artwork, fileHash: hash }, tv, piece)
    this.context.sentArtReconciler.notifyWindowSoon()
  }

  /**
   * Stores a thumbnail of a portrait picture, because the thumbnails of TVs show only a landscape part of such
   * pictures. The window may have loaded the TV's thumbnail already, so it is told to replace it.
   */
  private async savePortraitThumbnail(
    imagePath: string,
    tv: TvRecord,
    { content_id, image_date, width, height }: TransferResult,
  ): Promise<void> {
    const { images, thumbnails, tvConnections, pushes } = this.context
    if (!content_id || !image_date || !width || !height || height <= width) return
    try {
      const preview = await images.createThumbnailOfPortraitPanelFile(imagePath)
      await thumbnails.saveOrvellaPreview(tvKeyOf(tv), content_id, preview, image_date)
      const replaced = { tvKey: tvConnections.keyOf(tv), contentId: content_id }
      pushes.toMainOrOnboardingWindow('tvArt.onThumbnailReplaced', replaced)
    } catch (error) {
      console.warn('[ThumbnailCache] Could not keep a preview of the portrait art:', messageOf(error))
    }
  }

  /** Calls `work` with a readable path. In the App Store build, a file outside the sandbox must be copied first. */
  private async withReadablePath<T>(imagePath: string, work: (path: string) => Promise<T>): Promise<T> {
    const { files } = this.context
    if (!files.isMasBuild() || files.isSandboxSafePath(imagePath)) return work(imagePath)
    const copy = await files.copyToTemp(imagePath)
    try {
      return await work(copy)
    } finally {
      await files.deleteTemp(copy)
    }
  }
}

/**
 * True if another attempt may succeed, because the error comes from the connection or the TV, and not from the picture.
 */
export const isRetryableUploadError = (error: unknown): boolean =>
  hasCode(
    error,
    'NOT_CONNECTED',
    'TV_UNREACHABLE',
    'CONNECTION_LOST',
    'ART_LIST_UNAVAILABLE',
    'UPLOAD_REFUSED', // Also from full TVs, which don't say that they are full.
    'UPLOAD_TIMEOUT',
    'TRANSFER_FAILED',
  )

/**
 * How many attempts a picture gets in total, after one has failed with this error. `attempts` is the number that the
 * caller allows.
 */
function attemptsFor(error: unknown, attempts: number): number {
  if (!isRetryableUploadError(error)) return 1
  // A TV that has just fallen asleep still looks connected for some seconds. The second attempt wakes it.
  const mayBeAsleep = hasCode(error, 'NOT_CONNECTED', 'CONNECTION_LOST', 'ART_LIST_UNAVAILABLE')
  return mayBeAsleep ? Math.max(attempts, 2) : attempts
}

/**
 * Runs `look`, which checks whether the TV already has the picture. If the TV's art list can't be read, this throws, so
 * that the TV doesn't get the picture twice. After any other error, the result is null, as if the TV didn't have the
 * picture.
 */
async function unlessUnavailable<T>(problem: string, look: () => Promise<T>): Promise<T | null> {
  try {
    return await look()
  } catch (error) {
    if (hasCode(error, 'ART_LIST_UNAVAILABLE')) throw error
    console.warn(`[UploadDeduplication] ${problem}, continuing with upload:`, messageOf(error))
    return null
  }
}
