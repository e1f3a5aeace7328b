import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import type { Pushes } from '../../window/pushes'
import type { AppSettingsService } from '../../storage/appSettingsService'
import { uniqueContentIds } from '../../tv/art/artItemRules'
import { versionsOf } from '../../tv/art/samePiece'
import { asSavedTv } from '../../tv/asSavedTv'
import type { SimpleTvConnection } from '../../tv/connection/simpleTvConnection'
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
 * Removes pieces from Orvella's records once they have left a TV, and tells the window when the record of sent art has
 * changed.
 */
export class SentArtReconciler {
  private timer: NodeJS.Timeout | undefined

  constructor(private readonly context: Context) {}

  /** Tells the window that other art is on the TVs now. Waits a little, so that several changes update its grids once. */
  notifyWindowSoon(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => this.context.pushes.toActiveWindow('tvTracking.onChange', { updatedAt: Date.now() }),
      this.context.debounceMs ?? 80,
    )
  }

  /**
   * Removes pieces from the records that aren't in `artList`, except those that were just sent. Call this only with a list
   * that was read from the TV, because an empty list removes all older pieces from the record of sent art.
   */
  async removeMissing(tv: TrackedTv, artList: readonly TvArtItem[]): Promise<boolean> {
    const liveContentIds = uniqueContentIds(artList.map((item) => item.content_id))
    const sentBefore = Date.now() - NEW_PIECE_LISTED_WITHIN_MS
    // An empty list is more likely a failed read than a TV without art.
    if (artList.length > 0) await this.context.uploadLedger.removeMissing(tv, artList, sentBefore)
    const hasPruned = await this.context.sentArt.removeMissing(tv, liveContentIds, versionsOf(artList))
    if (hasPruned) this.notifyWindowSoon()
    this.context.sentArtCloudSync.syncAfterListRead(tv, liveContentIds)
    return hasPruned
  }

  /** Call this when a TV reports that another device has deleted or replaced pieces. */
  async removeDeletedElsewhere(tv: TrackedTv, contentIds: readonly string[]): Promise<void> {
    const { uploadLedger, sentArt } = this.context
    await uploadLedger.removeByContentIds(tv, contentIds)
    if (await sentArt.removeDeletedElsewhere(tv, contentIds)) this.notifyWindowSoon()
  }

  /**
   * Reads the TV's list, and removes pieces from the records that it doesn't contain. The TV is determined before the request, because the connection
   * may change to another TV meanwhile. If the list can't be read, this throws and doesn't change the records.
   */
  async readListAndReconcile(
    connection: SimpleTvConnection,
  ): Promise<{ tv: TvRecord | null; artList: TvArtItem[] }> {
    const tv = this.tvRecordOf(connection)
    const artList = await connection.getArtList({ throwOnError: true })
    if (tv) await this.removeMissing(tv, artList)
    return { tv, artList }
  }

  /**
   * The record of a connection's TV: the saved one, or the connection's own if the TV isn't saved. Null if the
   * connection has no TV.
   */
  tvRecordOf({ currentTv }: SimpleTvConnection): TvRecord | null {
    return currentTv && asSavedTv(currentTv, this.context.settings.current().tv.selectedTVs)
  }
}
