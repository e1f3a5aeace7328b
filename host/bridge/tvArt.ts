import type { TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import type { Handlers } from './registry'
import { mainConnectionOf, ofMainWindow } from './tvConnection'

export const tvArtHandlers = (host: Host): Handlers => {
  const { ledger, tracking, trackedArt } = host
  const tv = () => mainConnectionOf(host)
  const library = () => ofMainWindow(host.ofWindow.artLibrary)
  /** The TV gives the ids of deleted pieces to the next ones. */
  const forgetThumbnails = (from: TvRecord | null, contentIds: readonly string[]) =>
    Promise.all(
      contentIds.map((id) => host.ofWindow.thumbnailCache?.deleteThumbnail(ledger.getTvKey(from), id)),
    )
  const forgetSent = async (from: TvRecord | null, contentIds: readonly string[]) => {
    if (from) {
      await ledger.removeByContentIds(from, contentIds)
      await tracking.removeByContentIds(from, contentIds)
    }
    trackedArt.scheduleTvTrackingChangeBroadcast()
  }

  return {
    'tvArt.getArtList': async () => {
      try {
        const { tv: listedBy, artList } = await trackedArt.readArtList(tv())
        return await tracking.decorateArtListForTv(listedBy, artList)
      } catch (error) {
        console.warn('[TvArt] The window gets no art list:', error)
        return []
      }
    },
    'tvArt.getCurrentArt': async () => {
      const shownBy = trackedArt.connectedTv(tv())
      const current = await tv().getCurrentArt()
      return current && tracking.decorateArtItemForTv(shownBy, current)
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
      const from = trackedArt.connectedTv(tv())
      const answer = await tv().deleteArt(contentId)
      await forgetThumbnails(from, [contentId])
      await forgetSent(from, [contentId])
      return answer
    },
    'tvArt.deleteArtList': async (_context, contentIds) => {
      const from = trackedArt.connectedTv(tv())
      const result = await tv().deleteArtList(contentIds)
      await forgetThumbnails(from, contentIds)
      await forgetSent(from, result.deleted)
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
