import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import type { Pushes } from '../../window/pushes'
import type { AppSettingsService } from '../../storage/appSettingsService'
import { uniqueContentIds } from '../../tv/art/artItemFields'
import { pieceVersionsById } from '../../../shared/samePiece'
import { savedRecordOrGiven } from '../../tv/savedRecordOrGiven'
import type { TvConnection } from '../../tv/connection/tvConnection'
import { NEW_PIECE_LISTED_WITHIN_MS } from './sentArtChanges'
import type { TrackedTv, SentArtRecord } from './sentArtRecord'
import type { UploadLedger } from '../uploadLedger'

interface Context {
  sentArt: SentArtRecord
  uploadLedger: Pick<UploadLedger, 'removeMissing' | 'removeByContentIds'>
  sentArtCloudSync: { syncAfterListRead(tv: TrackedTv, liveContentIds: readonly string[]): void }
  settings: Pick<AppSettingsService, 'current'>
  pushes: Pick<Pushes, 'toActiveWindow'>
  debounceMs?: number
}

/**
 * Removes pieces from Orvella's records if a TV no longer has them, and tells the window when the record of sent art
 * has changed.
 */
export class SentArtReconciler {
  private timer: NodeJS.Timeout | undefined

  constructor(private readonly context: Context) {}

  /**
   * Tells the window that the art on the TVs has changed. Waits a moment, so that several changes cause only one
   * update.
   */
  notifyWindowSoon(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => this.context.pushes.toActiveWindow('tvTracking.onChange', { updatedAt: Date.now() }),
      this.context.debounceMs ?? 80,
    )
  }

  /**
   * Removes the records of pieces that the TV no longer has. `artList` must be a list that the TV has sent: an empty
   * list removes all pieces from the record of sent art, except those that were just sent.
   */
  async removeMissing(tv: TrackedTv, artList: readonly TvArtItem[]): Promise<boolean> {
    const liveContentIds = uniqueContentIds(artList.map((item) => item.content_id))
    const sentBefore = Date.now() - NEW_PIECE_LISTED_WITHIN_MS
    // An empty list is more likely an error of the TV than a TV without art. It isn't passed to the upload ledger,
    // because the ledger would forget the pieces, and Orvella would send them again.
    if (artList.length > 0) await this.context.uploadLedger.removeMissing(tv, artList, sentBefore)
    const hasPruned = await this.context.sentArt.removeMissing(tv, liveContentIds, pieceVersionsById(artList))
    if (hasPruned) this.notifyWindowSoon()
    this.context.sentArtCloudSync.syncAfterListRead(tv, liveContentIds)
    return hasPruned
  }

  /**
   * Removes the records of pieces that another device has deleted. Call this also with the ids of pieces that another
   * device has added, because TVs give the ids of deleted pieces to new ones.
   */
  async removeDeletedElsewhere(tv: TrackedTv, contentIds: readonly string[]): Promise<void> {
    const { uploadLedger, sentArt } = this.context
    await uploadLedger.removeByContentIds(tv, contentIds)
    if (await sentArt.removeDeletedElsewhere(tv, contentIds)) this.notifyWindowSoon()
  }

  /**
   * Removes the records of pieces that another device has deleted while the TV wasn't connected, because the TV couldn't
   * report this. An empty list is ignored: a TV that is just waking up may send one, and its pieces would lose their
   * titles.
   */
  async removeDeletedBeforeConnecting(connection: TvConnection): Promise<void> {
    const artList = await connection.art.getArtList({ anyAge: true })
    const tv = this.tvRecordOf(connection)
    if (tv && artList.length > 0) await this.removeMissing(tv, artList)
  }

  /** If the TV's art list can't be read, this throws and doesn't change the records. */
  async readArtListAndRemoveMissing(
    connection: TvConnection,
  ): Promise<{ tv: TvRecord | null; artList: TvArtItem[] }> {
    const tv = this.tvRecordOf(connection)
    const artList = await connection.art.getArtList({ throwOnError: true })
    if (tv) await this.removeMissing(tv, artList)
    return { tv, artList }
  }

  /**
   * Returns the saved record of the connection's TV. If this TV isn't saved, returns the connection's own record. Null
   * if the connection has no TV.
   */
  tvRecordOf({ currentTv }: TvConnection): TvRecord | null {
    return currentTv && savedRecordOrGiven(currentTv, this.context.settings.current().tv.selectedTVs)
  }
}
