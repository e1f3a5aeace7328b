import type { TvArtItem, TvRecord } from '../../shared/bridge/tv'
import type { Pushes } from '../bridge/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'
import { uniqueContentIds } from '../tv/art/artItems'
import { versionsOf } from '../tv/art/samePiece'
import { asSavedTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import type { TrackedTv, TvArtworkTrackingService } from './tvArtworkTrackingService'

interface Context {
  tracking: TvArtworkTrackingService
  /** The account's record of the art on each TV. */
  cloudRecord: { artListRead(tv: TrackedTv, liveContentIds: readonly string[]): void }
  settings: Pick<AppSettingsService, 'current'>
  pushes: Pick<Pushes, 'toActiveWindow'>
  debounceMs?: number
}

/** Keeps the record of sent art true to what the TVs list, and tells the window when it has changed. */
export class TrackedArtUpdates {
  private timer: NodeJS.Timeout | undefined

  constructor(private readonly context: Context) {}

  /** A batch of sends and deletes makes the grids look once. */
  scheduleTvTrackingChangeBroadcast(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => this.context.pushes.toActiveWindow('tvTracking.onChange', { updatedAt: Date.now() }),
      this.context.debounceMs ?? 80,
    )
  }

  /** Only for a list that the TV has really given: an empty one says that all of its art has gone. */
  async validateTrackedArtForTv(tv: TrackedTv, artList: readonly TvArtItem[]): Promise<boolean> {
    const liveContentIds = uniqueContentIds(artList.map((item) => item.content_id))
    const hasPruned = await this.context.tracking.pruneMissingForTv(tv, liveContentIds, versionsOf(artList))
    if (hasPruned) this.scheduleTvTrackingChangeBroadcast()
    this.context.cloudRecord.artListRead(tv, liveContentIds)
    return hasPruned
  }

  /**
   * Reads what the connected TV lists and compares the record with it. The list belongs to the TV that was asked,
   * whatever the connection is on by then; when it can't be read, this fails and nothing is compared.
   */
  async readArtList(connection: SimpleTvConnection): Promise<{ tv: TvRecord | null; artList: TvArtItem[] }> {
    const tv = this.connectedTv(connection)
    const artList = await connection.getArtList({ throwOnError: true })
    if (tv) await this.validateTrackedArtForTv(tv, artList)
    return { tv, artList }
  }

  /** The connected TV under the record by which the host knows it. */
  connectedTv({ currentTv }: SimpleTvConnection): TvRecord | null {
    return currentTv && asSavedTv(currentTv, this.context.settings.current().tv.selectedTVs)
  }
}
