import type { Host } from '../host'
import { getOrLoadThumbnail } from '../tv/art/thumbnails/getOrLoadThumbnail'
import type { Handlers } from './registry'
import { tvKeyOf } from '../../shared/tvKeys'

export const tvThumbnailHandlers = ({ tvConnections, thumbnails }: Host): Handlers => {
  return {
    'tvArt.getThumbnail': (_context, tv, contentId, { version, fresh } = {}) =>
      getOrLoadThumbnail(tvConnections.to(tv), thumbnails, contentId, { version, fresh }),
    // Stored thumbnails can be read while the TV is off.
    'tvArt.getCachedThumbnail': (_context, tv, contentId, version = null) =>
      thumbnails.getOrvellaPreviewOrThumbnail(
        tvKeyOf(tvConnections.savedRecordOrGiven(tv)),
        contentId,
        version,
      ),
    'tvArt.listCachedThumbnails': (_context, tv) =>
      thumbnails.listPiecesWithTvThumbnail(tvKeyOf(tvConnections.savedRecordOrGiven(tv))),
    'tvArt.clearThumbnailCache': () => thumbnails.clearCache(),
    'tvArt.getThumbnailCacheStats': () => thumbnails.getCacheStats(),
  }
}
