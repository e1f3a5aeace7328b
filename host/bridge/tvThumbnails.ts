import type { Host } from '../host'
import { cachedThumbnail } from '../tv/art/cachedThumbnail'
import type { Handlers } from './registry'
import { mainConnectionOf, ofMainWindow } from './tvConnection'

export const tvThumbnailHandlers = (host: Host): Handlers => {
  const tvKey = () => mainConnectionOf(host).getTvKey()
  const cache = () => ofMainWindow(host.ofWindow.thumbnailCache)
  return {
    'tvArt.getThumbnail': (_context, contentId, options = {}) =>
      cachedThumbnail(mainConnectionOf(host), cache(), contentId, {
        version: options.version,
        fresh: options.fresh,
      }),
    'tvArt.getCachedThumbnail': (_context, contentId, version = null) =>
      cache().getThumbnail(tvKey(), contentId, version),
    'tvArt.listCachedThumbnails': () => cache().listThumbnails(tvKey()),
    'tvArt.clearThumbnailCache': () => cache().clearCache(),
    'tvArt.getThumbnailCacheStats': () => cache().getCacheStats(),
  }
}
