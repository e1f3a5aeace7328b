import type { Artwork } from '../../shared/artwork'
import type { TransferResult, UploadResult } from '../../shared/bridge/sending'
import type { TvRecord } from '../../shared/bridge/tv'
import { codedError, hasCode, isOutOfReach } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { Pushes } from '../bridge/pushes'
import type { ImageLibraryService } from '../images/imageLibraryService'
import type { FileSystemService } from '../storage/fileSystemService'
import type { ImageTransferService } from '../tv/transfer/imageTransferService'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import type { TvConnections } from '../tv/tvConnections'
import { HeldPictures } from './heldPictures'
import { sentFor, type Purpose, type Purposes } from './purposes'
import type { TvThumbnailCache } from '../tv/art/tvThumbnailCache'
import type { TrackedArtUpdates } from './trackedArtUpdates'
import type { TvArtCloudRecord } from './tvArtCloudRecord'
import type { TvArtworkTrackingService } from './tvArtworkTrackingService'
import type { DedupEntry, TvUploadDeduplicationService } from './tvUploadDeduplicationService'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'

interface Context {
  ledger: TvUploadDeduplicationService
  tracking: TvArtworkTrackingService
  trackedArt: Pick<TrackedArtUpdates, 'scheduleTvTrackingChangeBroadcast'>
  cloudRecord: Pick<TvArtCloudRecord, 'findCopy'>
  transfers: Pick<ImageTransferService, 'uploadToTV'>
  images: Pick<ImageLibraryService, 'getImageLibrary' | 'toSmallDecodable'>
  files: Pick<FileSystemService, 'isMasBuild' | 'isSandboxSafePath' | 'copyToTemp' | 'deleteTemp'>
  thumbnails: Pick<TvThumbnailCache, 'saveOwnThumbnail'>
  tvConnections: Pick<TvConnections, 'keyOf' | 'reach' | 'recordOf' | 'to'>
  pushes: Pick<Pushes, 'toActiveWindow'>
}

/** Why a picture is sent. By default, it is sent on its own, and not for a collection. */
export interface SendOptions {
  purpose?: Purpose | null
  /** The purposes of an older copy that was deleted from the TV so that the picture could be sent again. */
  formerPurposes?: Purposes | null
}

export interface RetryOptions extends SendOptions {
  maxAttempts?: number
  /** Returns true once the user wants to stop. */
  shouldAbort?: () => boolean
}

interface Sending extends SendOptions {
  imagePath: string
  hash: string
  tv: TvRecord
  artwork: Artwork | null
  connection: SimpleTvConnection
}

const OWN_PREVIEW_WIDTH = 360
const OWN_PREVIEW_QUALITY = 85

/** Sends picture files to TVs, unless a TV already has the picture. All code that sends pictures uses this class. */
export class PictureUploads {
  private readonly held: HeldPictures
  /** Each TV gets one picture at a time, because some TVs don't say which picture they confirm. */
  private readonly queues = new Map<TvKey, SerialQueue>()

  constructor(private readonly context: Context) {
    this.held = new HeldPictures(context.ledger, context.cloudRecord, context.tracking)
  }

  async uploadImagePathToTv(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
    options: SendOptions = {},
  ): Promise<UploadResult> {
    return this.withReadablePath(imagePath, (path) =>
      this.uploadReadableImagePathToTv(path, tv, artwork, options),
    )
  }

  /** Sends a picture. Repeats the attempt after errors that may be temporary, but not if the TV is out of reach. */
  async uploadImagePathToTvWithRetry(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
    { maxAttempts = 3, shouldAbort, ...options }: RetryOptions = {},
  ): Promise<UploadResult> {
    for (let attempt = 1; ; attempt++) {
      if (shouldAbort?.()) throw codedError('SYNC_CANCELLED', 'Sync cancelled')
      try {
        return await this.uploadImagePathToTv(imagePath, tv, artwork, options)
      } catch (error) {
        const isLast = attempt === maxAttempts || shouldAbort?.()
        if (isLast || isOutOfReach(error) || !isRetryableUploadError(error)) throw error
        console.warn('Retryable upload failure', { attempt, maxAttempts, message: messageOf(error) })
      }
    }
  }

  async uploadReadableImagePathToTv(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
    options: SendOptions = {},
  ): Promise<UploadResult> {
    const { ledger, tvConnections } = this.context
    const hash = await ledger.computeFileHash(imagePath)
    const tvKey = tvConnections.keyOf(tv)
    const queue = this.queues.get(tvKey) ?? new SerialQueue()
    this.queues.set(tvKey, queue)
    const attempt = async (isLast = false): Promise<UploadResult> => {
      await tvConnections.reach(tv)
      const connection = tvConnections.to(tv)
      try {
        const record = tvConnections.recordOf(tv)
        return await this.send({ ...options, imagePath, hash, tv: record, artwork, connection })
      } catch (error) {
        // A TV that has just fallen asleep still looks connected for some seconds. The next attempt wakes it.
        const mayBeAsleep = hasCode(error, 'NOT_CONNECTED', 'CONNECTION_LOST', 'ART_LIST_UNAVAILABLE')
        if (isLast || !mayBeAsleep) throw error
        console.warn('The connection was lost during an upload:', messageOf(error))
        return attempt(true)
      }
    }
    return queue.run(() => attempt())
  }

  private async send(sending: Sending): Promise<UploadResult> {
    const { imagePath, hash, tv, connection } = sending
    const duplicate = await this.findDuplicate(sending)
    if (duplicate) return duplicate

    const transfer = await this.context.transfers.uploadToTV(imagePath, tv, connection, hash)
    // This waits for the preview, because the caller may delete the file as soon as the method returns.
    await this.keepOwnPortraitPreview(imagePath, tv, transfer)
    await this.recordTransfer(sending, transfer)
    return { ...transfer, skippedDuplicate: false, image_hash: hash }
  }

  private async findDuplicate(sending: Sending): Promise<UploadResult | null> {
    const { imagePath, hash, tv, artwork, connection, purpose = null } = sending
    const { ledger, images } = this.context
    const readSize = () =>
      images
        .getImageLibrary()(imagePath)
        .metadata()
        .catch(() => null)
    const known = await unlessUnavailable('Failed to validate duplicate entry', () =>
      this.held.getValidatedDuplicateEntry(tv, hash, readSize, connection),
    )
    const copy = known
      ? null
      : await unlessUnavailable("Failed to check the account's record", () =>
          this.held.getCloudCopyOnTv(tv, artwork, readSize, connection),
        )
    const entry = known ?? copy
    if (!entry?.contentId) return null
    const wantedAt = new Date().toISOString()
    if (copy) await ledger.saveEntry(tv, hash, { ...copy, ...sentFor(purpose, copy), wantedAt })
    else await ledger.addPurposes(tv, [{ hash, purpose }])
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

  private async recordTransfer(sending: Sending, transfer: TransferResult): Promise<void> {
    const { hash, tv, connection, purpose = null, formerPurposes = null } = sending
    const { content_id: contentId, category_id, version, width, height } = transfer
    if (!contentId) return
    const { ledger, tracking, tvConnections, pushes } = this.context
    const uploadedAt = new Date().toISOString()
    const entry = { contentId, categoryId: category_id ?? null, uploadedAt, ...(version && { version }) }
    // The TV may have reused the id of a deleted piece, whose records are now wrong.
    await ledger.removeByContentId(tv, contentId)
    await tracking.forgetReplaced(tv, contentId)
    await ledger.saveEntry(tv, hash, { ...entry, ...sentFor(purpose, formerPurposes) })
    const listed = { content_id: contentId, category_id, image_date: version, width, height }
    connection.addCachedArtListItem(listed, tv.ip)
    await this.recordPresent(sending, entry, false)
    // The TV has already reported the new piece, but the window may have read the list before the piece was added above.
    pushes.toActiveWindow('walls.onArtChanged', { tvKey: tvConnections.keyOf(tv), pieces: [] })
  }

  private async recordPresent(
    { tv, artwork }: Sending,
    { contentId, categoryId, uploadedAt, version }: DedupEntry,
    fromCloud: boolean,
  ): Promise<void> {
    if (!artwork) return
    const piece = { contentId, categoryId, lastSentAt: uploadedAt, version, fromCloud }
    await this.context.tracking.recordPresent(artwork, tv, piece)
    this.context.trackedArt.scheduleTvTrackingChangeBroadcast()
  }

  /** Stores a thumbnail of a portrait picture, because TVs only return a landscape part of it. */
  private async keepOwnPortraitPreview(
    imagePath: string,
    tv: TvRecord,
    { content_id, image_date, width, height }: TransferResult,
  ): Promise<void> {
    const { images, thumbnails } = this.context
    if (!content_id || !image_date || !width || !height || height <= width) return
    try {
      const preview = await images
        .getImageLibrary()(await images.toSmallDecodable(imagePath))
        .resize({ width: OWN_PREVIEW_WIDTH })
        .jpeg({ quality: OWN_PREVIEW_QUALITY })
        .toBuffer()
      await thumbnails.saveOwnThumbnail(tvKeyOf(tv), content_id, preview, image_date)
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
    'UPLOAD_REFUSED',
    'UPLOAD_TIMEOUT',
    'ECONNRESET',
    'EPIPE',
  )

/**
 * Runs `look`, which checks whether the TV already has the picture. An unreadable art list stops the upload with an
 * error. After any other error, the result is null, as if the TV didn't have the picture.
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
