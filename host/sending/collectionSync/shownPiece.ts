import { stringOrNull } from '../../../shared/jsonObject'
import type { Host } from '../../host'
import { loggableMessageOf } from '../../storage/toLoggable'
import type { ClaimTv } from '../../tv/art/artChoices'
import { isInArtMode } from '../../tv/art/isInArtMode'
import type { ShownPiece as PieceToShow } from '../pieceActions'
import type { RunningSync } from './runningSync'

/**
 * If a sync deletes the piece that its TV shows, the TV chooses other art by itself. To prevent this, the TV is asked
 * to show the next picture that the sync sends. If the sync sends a new copy of the deleted piece, this is the copy.
 */
export class ShownPiece {
  /** The id of the piece that the TV showed when the sync began to delete. Undefined before that. */
  private firstId: string | null | undefined
  /** Set from the deletion of the shown piece until the next picture is sent. */
  private claim: ClaimTv | null = null

  constructor(
    private readonly host: Pick<Host, 'artChoices' | 'pieceActions' | 'tvConnections'>,
    private readonly sync: RunningSync,
  ) {}

  /**
   * Call this before pieces are deleted. If the TV shows one of them, `showInsteadOfDeleted` will show the next
   * picture.
   */
  async noteDeletion(contentIds: readonly string[]): Promise<void> {
    // Doesn't ask the TV before each deletion: there may be hundreds, and some TVs answer only after seconds.
    if (this.firstId === undefined) this.firstId = await this.readShownId()
    if (this.firstId === null || !contentIds.includes(this.firstId)) return
    const { artChoices, tvConnections } = this.host
    const claim = artChoices.beginWithoutChoice(tvConnections.keyOf(this.sync.tv))
    // The TV may show another piece by now, for example because of a slideshow.
    if ((await this.readShownId()) === this.firstId) this.claim = claim
  }

  /** Call this if the TV hasn't deleted these pieces. If one of them is on the screen, it stays there. */
  noteFailedDeletion(contentIds: readonly string[]): void {
    if (this.firstId && contentIds.includes(this.firstId)) this.claim = null
  }

  /**
   * Call this when a picture has been sent. Shows it if the piece on the screen was deleted. Doesn't throw, because the
   * picture is on the TV anyway.
   */
  async showInsteadOfDeleted(sent: PieceToShow): Promise<void> {
    const { claim, host, sync } = this
    if (!claim) return
    this.claim = null
    try {
      const connection = host.tvConnections.to(sync.tv)
      const restartSlideshow = await connection.settings.prepareSlideshowRestart()
      const isArtShown = await isInArtMode(connection)
      if (!claim(connection.getLastTvKey())) return
      if (isArtShown) await host.pieceActions.showAndCancelEarlierChoices(connection, sent, claim)
      else await connection.art.selectImage(sent.contentId, sent.categoryId, false)
      if (claim(connection.getLastTvKey())) await restartSlideshow()
    } catch (error) {
      console.warn(`[CollectionSync] The TV didn't show a new picture: ${loggableMessageOf(error)}`)
    }
  }

  /** The id of the piece that the TV shows. Null if the TV doesn't tell it, or isn't connected. */
  private async readShownId(): Promise<string | null> {
    try {
      const piece = await this.host.tvConnections.to(this.sync.tv).art.getSelectedPiece()
      return stringOrNull(piece?.content_id ?? piece?.contentId)
    } catch {
      return null
    }
  }
}
