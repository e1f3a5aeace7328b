import { setTimeout as pause } from 'node:timers/promises'
import type { TvConnection } from '../connection/tvConnection'

interface Context {
  connection: TvConnection
  /** Whether the TV hangs upright. */
  isUpright(): boolean
  /** Returns the preview that Orvella has made of a piece, or null if there is none. */
  orvellaPreview?(connection: TvConnection, contentId: string): Promise<string | null>
  retryAfterMs: number
}

/** How many thumbnails are kept for each TV. Each has about 60 kB, and a slideshow may show thousands of pieces. */
const MOST_KEPT = 20

/** Loads the thumbnails of the pieces that one TV shows, and keeps the last ones in memory. */
export class ShownThumbnails {
  /** The thumbnails by content id. The values are promises, so that simultaneous callers share one request. */
  private readonly kept = new Map<string, Promise<string | null>>()

  constructor(private readonly context: Context) {}

  /** Returns the thumbnail as a data URI, or null if it can't be loaded. */
  get(contentId: string): Promise<string | null> {
    const known = this.kept.get(contentId)
    if (known) return known
    const thumbnail = this.load(contentId)
    this.kept.set(contentId, thumbnail)
    const [oldest] = this.kept.keys()
    if (this.kept.size > MOST_KEPT) this.kept.delete(oldest!)
    void thumbnail.then((picture) => {
      if (!picture && this.kept.get(contentId) === thumbnail) this.kept.delete(contentId)
    })
    return thumbnail
  }

  /** Forgets the thumbnails of these pieces. Without `contentIds`, forgets all. */
  forget(contentIds: Iterable<string> = [...this.kept.keys()]): void {
    for (const contentId of contentIds) this.kept.delete(contentId)
  }

  private async load(contentId: string): Promise<string | null> {
    const { connection, isUpright, orvellaPreview, retryAfterMs } = this.context
    // Prefers Orvella's own preview if the TV hangs upright, because such a TV's thumbnail shows only a landscape strip
    // of the picture.
    const preview = isUpright() && (await orvellaPreview?.(connection, contentId).catch(() => null))
    if (preview) return preview
    const thumbnail = await connection.thumbnails.getThumbnail(contentId, { source: 'wall' })
    if (thumbnail) return thumbnail
    await pause(retryAfterMs)
    return connection.thumbnails.getThumbnail(contentId, { source: 'wall' })
  }
}
