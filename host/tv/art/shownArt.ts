import { setTimeout as pause } from 'node:timers/promises'
import type { PooledTvArt, TvAnswer, TvArtChange } from '../../../shared/bridge/tv'
import { stringOrNull } from '../../../shared/jsonObject'
import { DELETED_EVENTS, SELECTED_EVENTS } from '../connection/messages/artRequests'
import type { TvConnection } from '../connection/tvConnection'
import type { PoolTimeLimits } from '../timeLimits'
import { reportedPieceIds } from './artOnTv'

interface Context {
  connection: TvConnection
  /** Returns the preview that Orvella has made of a piece, or null if there is none. */
  orvellaPreview?(connection: TvConnection, contentId: string): Promise<string | null>
  limits: Pick<PoolTimeLimits, 'artMode' | 'thumbnailRetry'>
}

/**
 * Events after which a TV may show another piece. After each of them, the window asks the TV what it shows. The TV's
 * answer to this question must not be in the list, because each answer would cause the next question.
 */
const ART_CHANGE_EVENTS = [...SELECTED_EVENTS, ...DELETED_EVENTS, 'image_added', 'art_mode_changed']

/** How many thumbnails are kept for each TV. Each has about 60 kB, and a slideshow may show thousands of pieces. */
const MOST_KEPT = 20

/** Finds out what one TV shows, and keeps the thumbnails of the last shown pieces in memory. */
export class ShownArt {
  /** The thumbnails by content id. The values are promises, so that simultaneous callers share one request. */
  private readonly thumbnails = new Map<string, Promise<string | null>>()

  constructor(private readonly context: Context) {}

  /** Asks the TV what it shows, and whether it is in Art Mode. Fields are null if the TV doesn't tell them. */
  async read(): Promise<PooledTvArt> {
    const { connection, limits } = this.context
    const [current, artMode] = await Promise.all([
      connection.art.getSelectedPiece().catch(() => null),
      connection.settings.getArtmodeStatusOrLastKnown(limits.artMode).catch(() => null),
    ])
    const contentId = stringOrNull(current?.content_id) || null
    const [thumbnail, list] = await Promise.all([
      contentId && this.thumbnailOf(contentId),
      contentId ? connection.art.getArtListOrEmpty({ anyAge: true }) : [],
    ])
    return {
      contentId,
      version: list.find(({ content_id }) => content_id === contentId)?.image_date || null,
      categoryId: stringOrNull(current?.category_id),
      thumbnail,
      artMode: stringOrNull(artMode?.value)?.toLowerCase() ?? null,
    }
  }

  /**
   * Returns what a TV's message says about changes of its art, or null if it says nothing about them. Forgets the
   * thumbnails of changed pieces.
   */
  noticeArtChange(message: TvAnswer): Omit<TvArtChange, 'tvKey'> | null {
    const { event = '' } = message
    if (!ART_CHANGE_EVENTS.includes(event)) return null
    if (event !== 'image_added' && !DELETED_EVENTS.includes(event)) return {}
    // Forgets the thumbnails of these ids, because TVs give the ids of deleted pieces to new pieces.
    const pieces = reportedPieceIds(message)
    this.forgetThumbnails(pieces.length > 0 ? pieces : undefined)
    return { pieces }
  }

  /** Returns the thumbnail as a data URI, or null if it can't be loaded. */
  private thumbnailOf(contentId: string): Promise<string | null> {
    const known = this.thumbnails.get(contentId)
    if (known) return known
    const thumbnail = this.loadPreviewOrThumbnail(contentId)
    this.thumbnails.set(contentId, thumbnail)
    const [oldest] = this.thumbnails.keys()
    if (this.thumbnails.size > MOST_KEPT) this.thumbnails.delete(oldest!)
    void thumbnail.then((picture) => {
      if (!picture && this.thumbnails.get(contentId) === thumbnail) this.thumbnails.delete(contentId)
    })
    return thumbnail
  }

  /** Forgets the thumbnails of these pieces. Without `contentIds`, forgets all. */
  forgetThumbnails(contentIds: Iterable<string> = [...this.thumbnails.keys()]): void {
    for (const contentId of contentIds) this.thumbnails.delete(contentId)
  }

  private async loadPreviewOrThumbnail(contentId: string): Promise<string | null> {
    const { connection, orvellaPreview, limits } = this.context
    // Prefers Orvella's own preview, because a TV's thumbnail of an upright picture shows only a landscape strip. This
    // doesn't depend on how the TV says it hangs: some TVs say nothing or the wrong thing, and others are turned later.
    const preview = await orvellaPreview?.(connection, contentId).catch(() => null)
    if (preview) return preview
    const thumbnail = await connection.thumbnails.tryToLoadThumbnail(contentId, { source: 'wall' })
    if (thumbnail) return thumbnail
    await pause(limits.thumbnailRetry)
    return connection.thumbnails.tryToLoadThumbnail(contentId, { source: 'wall' })
  }
}
