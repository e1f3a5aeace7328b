import type { SimpleTvConnection } from '../link/simpleTvConnection'
import type { TvThumbnailCache } from './tvThumbnailCache'

export interface CachedThumbnailOptions {
  /** The date under which the TV lists the piece. */
  version?: string | null
  /** Ask the TV again, unless what it has is a worse picture than our own preview. */
  fresh?: boolean
  source?: string
}

/** A piece's thumbnail: the kept one, else the TV's, which is kept from then on. */
export async function cachedThumbnail(
  connection: Pick<SimpleTvConnection, 'getTvKey' | 'getThumbnail'>,
  cache: TvThumbnailCache,
  contentId: string,
  { version = null, fresh = false, source }: CachedThumbnailOptions = {},
): Promise<string | null> {
  const tvKey = connection.getTvKey()
  const kept = fresh
    ? await cache.getOwnThumbnail(tvKey, contentId, version)
    : await cache.getThumbnail(tvKey, contentId, version)
  // Another TV has another piece under this id.
  if (kept || connection.getTvKey() !== tvKey) return kept
  const thumbnail = await connection.getThumbnail(contentId, { source })
  if (thumbnail) void cache.saveThumbnail(tvKey, contentId, thumbnail, version)
  return thumbnail
}
