import type { Host } from '../host'
import { cachedThumbnail } from '../tv/art/cachedThumbnail'
import type { Handlers } from './registry'
import { ofMainWindow } from './tvConnection'
import { tvKeyOf } from '../../shared/tvKeys'

export const tvThumbnailHandlers = ({ tvConnections, windowServices }: Host): Handlers => {
  const cache = () => ofMainWindow(windowServices.thumbnailCache)
  return {
    'tvArt.getThumbnail': (_context, tv, contentId, { version, fresh } = {}) =>
      cachedThumbnail(tvConnections.to(tv), cache(), contentId, { version, fresh }),
    // Stored thumbnails can be read while the TV is off.
    'tvArt.getCachedThumbnail': (_context, tv, contentId, version = null) =>
      cache().getThumbnail(tvKeyOf(tvConnections.recordOf(tv)), contentId, version),
    'tvArt.listCachedThumbnails': (_context, tv) =>
      cache().listThumbnails(tvKeyOf(tvConnections.recordOf(tv))),
    'tvArt.clearThumbnailCache': () => cache().clearCache(),
    'tvArt.getThumbnailCacheStats': () => cache().getCacheStats(),
  }
}
