import type { DeletedArt, PieceVersions, TvAnswer, TvRecord } from '../../shared/bridge/tv'
import type { Pushes } from '../window/pushes'
import type { TvConnection } from '../tv/connection/tvConnection'
import type { ArtChoices, ClaimTv } from '../tv/art/artChoices'
import type { TvThumbnailCache } from '../tv/art/thumbnails/tvThumbnailCache'
import type { SentArtReconciler } from './sentArt/sentArtReconciler'
import type { SentArtRecord } from './sentArt/sentArtRecord'
import type { UploadLedger } from './uploadLedger'
import { tvKeyOf } from '../../shared/tvKeys'

interface Context {
  uploadLedger: UploadLedger
  sentArt: SentArtRecord
  sentArtReconciler: Pick<SentArtReconciler, 'savedOrConnectedTv' | 'notifyWindowSoon'>
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
  thumbnails: Pick<TvThumbnailCache, 'deleteThumbnailsOf'>
  artChoices: ArtChoices
}

export interface ShownPiece {
  contentId: string
  categoryId?: string | null
  /**
   * The piece's date in the TV's list. With it, `showAndCancelEarlierChoices` notices if the id belongs to another
   * piece now.
   */
  version: string | null | undefined
  title?: string
}

/**
 * Shows and deletes pieces on a TV. Also updates thumbnails and records, and informs the window. If the piece's date is
 * given and its id belongs to another piece now, `showAndCancelEarlierChoices` and `deleteOneOrThrow` throw an error
 * with the code PIECE_GONE.
 */
export class PieceActions {
  constructor(private readonly context: Context) {}

  /**
   * Always shows the piece, and cancels all choices of art that were made before this one. If the piece had to be sent
   * first, pass the `claim` from before the sending, so that choices made during the sending aren't cancelled, too.
   * Returns the TV's answer, which is null if the TV is connected but hasn't answered.
   */
  async showAndCancelEarlierChoices(
    connection: TvConnection,
    { contentId, categoryId = null, version, title }: ShownPiece,
    claim: ClaimTv = this.context.artChoices.begin(),
  ): Promise<TvAnswer | null> {
    // Marks this piece as the latest choice for the TV. Otherwise, a scene that was chosen earlier could replace the
    // piece as soon as the scene's pictures have been sent.
    claim(connection.getLastTvKey())
    const tvIp = connection.currentTv?.ip ?? null
    const answer = await connection.art.selectImage(contentId, categoryId, true, version)
    await connection.throwIfUnansweredAndGone(answer)
    const currentArt = { content_id: contentId, category_id: categoryId, title }
    this.context.pushes.toMainOrOnboardingWindow('tvArt.onCurrentArtChange', {
      updatedAt: Date.now(),
      tvIp,
      currentArt,
    })
    return answer
  }

  /** Deletes pieces. The records of pieces that the TV didn't delete are kept. */
  async delete(
    connection: TvConnection,
    contentIds: readonly string[],
    versions: PieceVersions | undefined,
  ): Promise<DeletedArt> {
    const tv = this.context.sentArtReconciler.savedOrConnectedTv(connection)
    const result = await connection.art.deleteArtList(contentIds, versions)
    await this.removeRecordsAndThumbnails(tv, contentIds, result.deleted)
    return result
  }

  /**
   * Deletes one piece. Throws if the piece is still on the TV afterwards. Returns the TV's answer, which is null if the
   * TV has deleted the piece without answering.
   */
  async deleteOneOrThrow(
    connection: TvConnection,
    contentId: string,
    version: string | null | undefined,
  ): Promise<TvAnswer | null> {
    const tv = this.context.sentArtReconciler.savedOrConnectedTv(connection)
    const answer = await connection.art.deleteArtOrThrow(contentId, version)
    await this.removeRecordsAndThumbnails(tv, [contentId], [contentId])
    return answer
  }

  /**
   * Removes the records of the `deleted` pieces, and the thumbnails of all `asked` pieces. If a piece is still on the
   * TV, its thumbnail is loaded from the TV again.
   */
  private async removeRecordsAndThumbnails(
    tv: TvRecord | null,
    asked: readonly string[],
    deleted: readonly string[],
  ): Promise<void> {
    const { uploadLedger, sentArt, sentArtReconciler, thumbnails } = this.context
    const tvKey = tvKeyOf(tv)
    await Promise.all(asked.map((id) => thumbnails.deleteThumbnailsOf(tvKey, id)))
    if (tv) {
      await uploadLedger.removeByContentIds(tv, deleted)
      await sentArt.removeByContentIds(tv, deleted)
    }
    sentArtReconciler.notifyWindowSoon()
  }
}
