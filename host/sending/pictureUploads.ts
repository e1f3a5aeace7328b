import type { Artwork } from '../../shared/artwork'
import type { TransferResult, UploadResult } from '../../shared/bridge/sending'
import type { TvRecord } from '../../shared/bridge/tv'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { WindowServices } from '../desktop/windowServices'
import type { ImageLibraryService } from '../images/imageLibraryService'
import type { FileSystemService } from '../storage/fileSystemService'
import { isSameTv } from '../tv/identity'
import type { ImageTransferService } from '../tv/transfer/imageTransferService'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { notConnectedError } from '../tv/tvErrors'
import { HeldPictures } from './heldPictures'
import type { TrackedArtUpdates } from './trackedArtUpdates'
import type { TvArtCloudRecord } from './tvArtCloudRecord'
import type { TvArtworkTrackingService } from './tvArtworkTrackingService'
import type { DedupEntry, TvUploadDeduplicationService } from './tvUploadDeduplicationService'
import { isRetryableUploadError } from './uploadErrors'

interface Context {
  ledger: TvUploadDeduplicationService
  tracking: TvArtworkTrackingService
  trackedArt: Pick<TrackedArtUpdates, 'scheduleTvTrackingChangeBroadcast'>
  cloudRecord: Pick<TvArtCloudRecord, 'findCopy'>
  transfers: Pick<ImageTransferService, 'uploadToTV'>
  images: Pick<ImageLibraryService, 'getImageLibrary'>
  files: Pick<FileSystemService, 'isMasBuild' | 'isSandboxSafePath' | 'copyToTemp' | 'deleteTemp'>
  ofWindow: Pick<WindowServices, 'thumbnailCache'>
  mainConnection(): SimpleTvConnection
}

export interface RetryOptions {
  maxAttempts?: number
  /** Answers true once the user wants to stop. */
  shouldAbort?: () => boolean
}

interface Sending {
  imagePath: string
  hash: string
  tv: TvRecord
  artwork: Artwork | null
  connection: SimpleTvConnection
}

const OWN_PREVIEW_WIDTH = 360
const OWN_PREVIEW_QUALITY = 85

/**
 * The one road by which prepared pictures reach a TV. A picture that the TV holds already isn't sent again. Each goes
 * to the TV that it is meant for or nowhere: `tv` is the host's own record of it.
 */
export class PictureUploads {
  private readonly held: HeldPictures
  /**
   * A TV may confirm a picture without naming it, and it tells every connection. So each gets one picture at a time,
   * whatever the connection.
   */
  private readonly queues = new Map<string, SerialQueue>()

  constructor(private readonly context: Context) {
    this.held = new HeldPictures(context.ledger, context.cloudRecord, context.tracking)
  }

  /** Over the main connection. */
  async uploadImagePathToTv(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
  ): Promise<UploadResult> {
    const connection = this.context.mainConnection()
    return connection.whileInUse('another picture', () =>
      this.withReadablePath(imagePath, (path) =>
        this.uploadReadableImagePathToTv(path, tv, artwork, connection),
      ),
    )
  }

  /** Over the main connection, which is brought back for another attempt when it breaks. */
  async uploadImagePathToTvWithRetry(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
    { maxAttempts = 3, shouldAbort }: RetryOptions = {},
  ): Promise<UploadResult> {
    const connection = this.context.mainConnection()
    return connection.whileInUse('another picture', async () => {
      let failure: unknown = null
      for (let attempt = 1; attempt <= maxAttempts; attempt++) {
        if (shouldAbort?.()) throw cancelled(failure)
        // Once the connection serves another TV, it isn't ours to bring back.
        if (!isOn(tv, connection) || (attempt > 1 && !(await connection.reconnectAndWait()))) break
        try {
          return await this.uploadImagePathToTv(imagePath, tv, artwork)
        } catch (error) {
          failure = error
          if (!isRetryableUploadError(error)) break
          console.warn('Retryable upload failure', { attempt, maxAttempts, message: messageOf(error) })
        }
      }
      throw failure ?? notConnectedError()
    })
  }

  async uploadReadableImagePathToTv(
    imagePath: string,
    tv: TvRecord,
    artwork: Artwork | null = null,
    connection = this.context.mainConnection(),
  ): Promise<UploadResult> {
    const hash = await this.context.ledger.computeFileHash(imagePath)
    const queue = this.queues.get(tv.ip) ?? new SerialQueue()
    this.queues.set(tv.ip, queue)
    return queue.run(() => this.send({ imagePath, hash, tv, artwork, connection }))
  }

  private async send(sending: Sending): Promise<UploadResult> {
    const { imagePath, hash, tv, connection } = sending
    assertConnectedTo(tv, connection)
    const duplicate = await this.findDuplicate(sending)
    if (duplicate) return duplicate

    assertConnectedTo(tv, connection)
    const transfer = await this.context.transfers.uploadToTV(imagePath, tv, connection)
    // The caller may delete the file as soon as it has the result.
    await this.keepOwnPortraitPreview(imagePath, tv, transfer)
    await this.recordTransfer(sending, transfer)
    return { ...transfer, skippedDuplicate: false, image_hash: hash }
  }

  private async findDuplicate(sending: Sending): Promise<UploadResult | null> {
    const { hash, tv, artwork, connection } = sending
    const { ledger } = this.context
    const known = await unlessUnavailable('Failed to validate duplicate entry', () =>
      this.held.getValidatedDuplicateEntry(tv, hash, connection),
    )
    const copy = known
      ? null
      : await unlessUnavailable("Failed to check the account's record", () =>
          this.held.getCloudCopyOnTv(tv, artwork, connection),
        )
    if (copy) await ledger.saveEntry(tv, hash, copy)
    const entry = known ?? copy
    if (!entry?.contentId) return null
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
    const { hash, tv, connection } = sending
    const { content_id: contentId, category_id, version } = transfer
    if (!contentId) return
    const { ledger, tracking } = this.context
    const uploadedAt = new Date().toISOString()
    const entry = { contentId, categoryId: category_id ?? null, uploadedAt, ...(version && { version }) }
    // The TV may have given it the id of a deleted piece.
    await ledger.removeByContentId(tv, contentId)
    await tracking.forgetReplaced(tv, contentId)
    await ledger.saveEntry(tv, hash, entry)
    connection.addCachedArtListItem({ content_id: contentId, category_id, image_date: version }, tv.ip)
    await this.recordPresent(sending, entry, false)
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

  /** Of portrait art, TVs hand out only a landscape strip. */
  private async keepOwnPortraitPreview(
    imagePath: string,
    tv: TvRecord,
    { content_id, image_date, width, height }: TransferResult,
  ): Promise<void> {
    const { images, ledger, ofWindow } = this.context
    if (!content_id || !image_date || !width || !height || height <= width) return
    try {
      const preview = await images
        .getImageLibrary()(imagePath)
        .resize({ width: OWN_PREVIEW_WIDTH })
        .jpeg({ quality: OWN_PREVIEW_QUALITY })
        .toBuffer()
      await ofWindow.thumbnailCache?.saveOwnThumbnail(ledger.getTvKey(tv), content_id, preview, image_date)
    } catch (error) {
      console.warn('[ThumbnailCache] Could not keep a preview of the portrait art:', messageOf(error))
    }
  }

  /** The App Store build may read a file of the user's only by way of a copy. */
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

/** While a picture has waited, the router may have given the TV's address to another one. */
const isOn = (tv: TvRecord, { currentTv }: SimpleTvConnection): boolean =>
  currentTv?.ip === tv.ip && isSameTv(currentTv, tv)

/** Content ids repeat from TV to TV, and another TV's viewer didn't ask for this picture. */
function assertConnectedTo(tv: TvRecord, connection: SimpleTvConnection): void {
  if (!isOn(tv, connection)) throw notConnectedError()
}

/** Without the TV's list, nobody knows whether it holds the picture. Any other failure only costs a transfer. */
async function unlessUnavailable<T>(problem: string, look: () => Promise<T>): Promise<T | null> {
  try {
    return await look()
  } catch (error) {
    if ((error as { code?: unknown } | null)?.code === 'ART_LIST_UNAVAILABLE') throw error
    console.warn(`[UploadDeduplication] ${problem}, continuing with upload:`, messageOf(error))
    return null
  }
}

function cancelled(failure: unknown): unknown {
  const error = failure instanceof Error ? failure : new Error('Sync cancelled')
  return Object.assign(error, { code: (error as { code?: unknown }).code ?? 'SYNC_CANCELLED' })
}
