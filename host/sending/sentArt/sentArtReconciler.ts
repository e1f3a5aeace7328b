import { setTimeout as pause } from 'node:timers/promises'
import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import type { Pushes } from '../../window/pushes'
import type { AppSettingsService } from '../../storage/appSettingsService'
import type { ArtListOptions } from '../../tv/art/artOnTv'
import { uniqueContentIds } from '../../tv/art/artItemFields'
import { pieceVersionsById } from '../../../shared/samePiece'
import { savedRecordOrGiven } from '../../tv/savedRecordOrGiven'
import type { TvConnection } from '../../tv/connection/tvConnection'
import { NEW_PIECE_LISTED_WITHIN_MS } from './sentArtChanges'
import type { TrackedTv, SentArtRecord } from './sentArtRecord'
import type { UploadLedger } from '../uploadLedger'

interface Context {
  sentArt: SentArtRecord
  uploadLedger: Pick<UploadLedger, 'removeSurelyGone' | 'removeByContentIds'>
  sentArtCloudSync: { syncAfterListRead(tv: TrackedTv, liveContentIds: readonly string[]): void }
  settings: Pick<AppSettingsService, 'current'>
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
  emptyListPauseMs?: number
}

/**
 * A TV that is just waking up may send an empty list although it has art. So its records are only removed if its list
 * is still empty after this time.
 */
const EMPTY_LIST_PAUSE_MS = 60_000

/**
 * Removes pieces from Orvella's records if a TV no longer has them, and tells the window when the record of sent art
 * has changed.
 */
export class SentArtReconciler {
  private timer: NodeJS.Timeout | undefined
  /** The TVs that have sent an empty list, and are asked again after a pause. */
  private readonly emptyTvs = new Set<TvConnection>()

  constructor(private readonly context: Context) {}

  /**
   * Tells the window that the art on the TVs has changed. Waits a moment, so that several changes cause only one
   * update.
   */
  notifyWindowSoon(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => this.context.pushes.toMainOrOnboardingWindow('tvTracking.onChange', { updatedAt: Date.now() }),
      80,
    )
  }

  /**
   * Removes the records of pieces that another device has deleted. Call this also with the ids of pieces that another
   * device has added, because TVs give the ids of deleted pieces to new ones.
   */
  async removeRecordsOfPieces(tv: TrackedTv, contentIds: readonly string[]): Promise<void> {
    const { uploadLedger, sentArt } = this.context
    await uploadLedger.removeByContentIds(tv, contentIds)
    if (await sentArt.removeHereAndIgnoreOnAccount(tv, contentIds)) this.notifyWindowSoon()
  }

  /**
   * Reads the TV's art list, and removes the records of pieces that the TV no longer has. If the list is empty, reads
   * it again after a minute, before it removes anything. If the list can't be read, this throws and changes no records.
   */
  async readArtListAndRemoveMissing(
    connection: TvConnection,
    options: Pick<ArtListOptions, 'anyAge' | 'expectsArt'> = {},
  ): Promise<{ tv: TvRecord | null; artList: TvArtItem[] }> {
    const tv = this.savedOrConnectedTv(connection)
    const artList = await connection.art.getArtListOrThrow(options)
    if (artList.length === 0) void this.readAgainAndRemoveRecords(connection)
    else if (tv) await this.removeMissingAndSyncAccount(tv, artList)
    return { tv, artList }
  }

  private async readAgainAndRemoveRecords(connection: TvConnection): Promise<void> {
    if (this.emptyTvs.has(connection)) return
    this.emptyTvs.add(connection)
    await pause(this.context.emptyListPauseMs ?? EMPTY_LIST_PAUSE_MS, undefined, { ref: false })
    this.emptyTvs.delete(connection)
    // The TV has been switched off. Its list is read again when it is connected.
    if (connection.state !== 'ready') return
    const tv = this.savedOrConnectedTv(connection)
    const artList = await connection.art.getArtListOrThrow({ forceRefresh: true }).catch(() => null)
    if (tv && artList) await this.removeMissingAndSyncAccount(tv, artList)
  }

  private async removeMissingAndSyncAccount(tv: TrackedTv, artList: readonly TvArtItem[]): Promise<void> {
    const { uploadLedger, sentArt, sentArtCloudSync } = this.context
    const liveContentIds = uniqueContentIds(artList.map((item) => item.content_id))
    await uploadLedger.removeSurelyGone(tv, artList, Date.now() - NEW_PIECE_LISTED_WITHIN_MS)
    if (await sentArt.removeMissing(tv, liveContentIds, pieceVersionsById(artList))) this.notifyWindowSoon()
    sentArtCloudSync.syncAfterListRead(tv, liveContentIds)
  }

  /**
   * Returns the saved record of the connection's TV. If this TV isn't saved, returns the connection's own record. Null
   * if the connection has no TV.
   */
  savedOrConnectedTv({ currentTv }: TvConnection): TvRecord | null {
    return currentTv && savedRecordOrGiven(currentTv, this.context.settings.current().tv.selectedTVs)
  }
}
