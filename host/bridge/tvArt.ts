import type { DisplayLabels, TvAnswer, TvArtItem } from '../../shared/bridge/tv'
import type { HostTvKey } from '../../shared/tvKeys'
import type { Host } from '../host'
import type { TvArtLibraryService } from '../tv/tvArtLibraryService'
import type { Handlers } from './registry'
import { mainConnectionOf } from './tvConnection'

export const tvArtHandlers = (host: Host): Handlers => {
  const tv = () => mainConnectionOf(host)
  const library = (): TvArtLibraryService => {
    if (!host.ofWindow.artLibrary) throw new Error('TV connection is not available')
    return host.ofWindow.artLibrary
  }
  /** The TV gives the ids of deleted pieces to the next ones. */
  const forget = (tvKey: HostTvKey | null, contentIds: string[]) =>
    Promise.all(contentIds.map((id) => host.ofWindow.thumbnailCache?.deleteThumbnail(tvKey, id)))

  return {
    'tvArt.getArtList': async () => {
      try {
        return (await tv().getArtList({ throwOnError: true })).map(withOwnLabels)
      } catch (error) {
        console.warn('[TvArt] The window gets no art list:', error)
        return []
      }
    },
    'tvArt.getCurrentArt': async () => {
      const current = await tv().getCurrentArt()
      return current && withOwnLabels(current)
    },
    'tvArt.selectImage': async (_context, contentId, categoryId = null, show = true) => {
      const connection = tv()
      const tvIp = connection.currentTv?.ip ?? null
      const answer = await connection.selectImage(contentId, categoryId, show)
      if (show) {
        const currentArt = { content_id: contentId, category_id: categoryId }
        host.pushes.broadcastTvCurrentArtChanged({ tvIp, currentArt })
      }
      return answer
    },
    'tvArt.deleteArt': async (_context, contentId) => {
      const tvKey = tv().getTvKey()
      const answer = await tv().deleteArt(contentId)
      await forget(tvKey, [contentId])
      return answer
    },
    'tvArt.deleteArtList': async (_context, contentIds) => {
      const tvKey = tv().getTvKey()
      const result = await tv().deleteArtList(contentIds)
      await forget(tvKey, result.deleted)
      return result
    },
    'tvArt.getMatteList': (_context, contentId = '') => tv().getMatteList(contentId),
    'tvArt.changeMatte': (_context, contentId, matteId) => tv().changeMatte(contentId, matteId),
    'tvArt.getArtItemSettings': (_context, contentIds, options) =>
      library().getArtItemSettings(contentIds, options),
    'tvArt.applyMatteBulk': (_context, contentIds, matteId) => library().applyMatteBulk(contentIds, matteId),
    'tvArt.getPhotoFilters': () => tv().getPhotoFilterList(),
    'tvArt.setPhotoFilter': (_context, contentId, filterName) => tv().setPhotoFilter(contentId, filterName),
    'tvArt.applyFilterBulk': (_context, contentIds, filterName) =>
      library().applyFilterBulk(contentIds, filterName),
  }
}

/** A piece by the name that its TV gives it. */
function withOwnLabels<T extends TvAnswer | TvArtItem>(item: T): T & DisplayLabels {
  const title = item.title || item.file_name || item.content_id
  return {
    ...item,
    display_title: typeof title === 'string' ? title : null,
    display_source: null,
    display_label_source: 'tv',
  }
}
