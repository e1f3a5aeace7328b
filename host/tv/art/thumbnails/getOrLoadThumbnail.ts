import type { TvConnection } from '../../connection/tvConnection'
import type { TvThumbnailCache } from './tvThumbnailCache'

export interface LoadThumbnailOptions {
  /** The piece's date in the TV's list, if it is known. */
  version?: string | null
  /**
   * Loads the thumbnail from the TV again, even if it is cached. If Orvella has its own preview of the piece, the
   * preview is still used.
   */
  fresh?: boolean
  source?: string
}

/** Returns a piece's thumbnail from the cache. If it isn't there, it is loaded from the TV and then cached. */
export async function getOrLoadThumbnail(
  connection: Pick<TvConnection, 'getLastTvKey' | 'thumbnails'>,
  cache: TvThumbnailCache,
  contentId: string,
  { version = null, fresh = false, source }: LoadThumbnailOptions = {},
): Promise<string | null> {
  const tvKey = connection.getLastTvKey()
  const kept = fresh
    ? await cache.getOrvellaPreview(tvKey, contentId, version)
    : await cache.getOrvellaPreviewOrThumbnail(tvKey, contentId, version)
  if (kept) return kept
  const thumbnail = await connection.thumbnails.tryToLoadThumbnail(contentId, { source })
  if (thumbnail) void cache.saveThumbnailIfUnambiguous(tvKey, contentId, thumbnail, version)
  return thumbnail
}
