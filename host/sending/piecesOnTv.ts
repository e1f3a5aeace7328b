import type { DeletedArt, PieceVersions, TvAnswer, TvRecord } from '../../shared/bridge/tv'
import type { Pushes } from '../bridge/pushes'
import type { WindowServices } from '../desktop/windowServices'
import { isAnswering } from '../tv/art/isAnswering'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { notConnectedError } from '../tv/tvErrors'
import type { TrackedArtUpdates } from './trackedArtUpdates'
import type { TvArtworkTrackingService } from './tvArtworkTrackingService'
import type { TvUploadDeduplicationService } from './tvUploadDeduplicationService'

interface Context {
  ledger: TvUploadDeduplicationService
  tracking: TvArtworkTrackingService
  trackedArt: Pick<TrackedArtUpdates, 'connectedTv' | 'scheduleTvTrackingChangeBroadcast'>
  pushes: Pick<Pushes, 'broadcastTvCurrentArtChanged'>
  windowServices: Pick<WindowServices, 'thumbnailCache'>
}

export interface ShownPiece {
  contentId: string
  categoryId?: string | null
  /** The date under which the TV lists it. With it, no later piece of the same id is meant. */
  version?: string | null
  title?: string
}

/**
 * Shows and deletes pieces on the TV that a connection is on, with all that follows: thumbnails, records, and news for
 * the window. Fails with "That piece is no longer on the TV." when its id has gone to another one.
 */
export class PiecesOnTv {
  constructor(private readonly context: Context) {}

  async show(
    connection: SimpleTvConnection,
    { contentId, categoryId = null, version, title }: ShownPiece,
  ): Promise<TvAnswer | null> {
    const tvIp = connection.currentTv?.ip ?? null
    const answer = await connection.selectImage(contentId, categoryId, true, version)
    // Some TVs show the piece without a confirmation.
    if (!answer && !(await isAnswering(connection))) throw notConnectedError()
    const currentArt = { content_id: contentId, category_id: categoryId, title }
    this.context.pushes.broadcastTvCurrentArtChanged({ tvIp, currentArt })
    return answer
  }

  /** Those that the TV keeps stay on record, too. */
  async delete(
    connection: SimpleTvConnection,
    contentIds: readonly string[],
    versions?: PieceVersions,
  ): Promise<DeletedArt> {
    const tv = this.context.trackedArt.connectedTv(connection)
    const result = await connection.deleteArtList(contentIds, versions)
    await this.forget(tv, contentIds, result.deleted)
    return result
  }

  /** Answers what the TV said, which may be nothing although the piece has gone. */
  async deleteOne(
    connection: SimpleTvConnection,
    contentId: string,
    version?: string | null,
  ): Promise<TvAnswer | null> {
    const tv = this.context.trackedArt.connectedTv(connection)
    const answer = await connection.deleteArt(contentId, version)
    await this.forget(tv, [contentId], [contentId])
    return answer
  }

  /** Thumbnails can be fetched again, so those of all that was asked for go. */
  private async forget(
    tv: TvRecord | null,
    asked: readonly string[],
    deleted: readonly string[],
  ): Promise<void> {
    const { ledger, tracking, trackedArt, windowServices } = this.context
    const tvKey = ledger.getTvKey(tv)
    await Promise.all(asked.map((id) => windowServices.thumbnailCache?.deleteThumbnail(tvKey, id)))
    if (tv) {
      await ledger.removeByContentIds(tv, deleted)
      await tracking.removeByContentIds(tv, deleted)
    }
    trackedArt.scheduleTvTrackingChangeBroadcast()
  }
}
