import type { Host } from '../host'
import type { Handlers } from './registry'
import { mainConnectionOf, ofMainWindow } from './tvConnection'

export const tvArtHandlers = (host: Host): Handlers => {
  const { tracking, trackedArt, piecesOnTv } = host
  const tv = () => mainConnectionOf(host)
  const library = () => ofMainWindow(host.ofWindow.artLibrary)

  return {
    'tvArt.getArtList': async ({ fromAssistant }) => {
      try {
        const { tv: listedBy, artList } = await trackedArt.readArtList(tv())
        return await tracking.decorateArtListForTv(listedBy, artList)
      } catch (error) {
        // It would tell its user that the TV is empty.
        if (fromAssistant) throw error
        console.warn('[TvArt] The window gets no art list:', error)
        return []
      }
    },
    'tvArt.getCurrentArt': async () => {
      const shownBy = trackedArt.connectedTv(tv())
      const current = await tv().getCurrentArt()
      return current && tracking.decorateArtItemForTv(shownBy, current)
    },
    'tvArt.selectImage': (_context, contentId, categoryId = null, show = true, version = null) =>
      show
        ? piecesOnTv.show(tv(), { contentId, categoryId, version })
        : tv().selectImage(contentId, categoryId, false, version),
    'tvArt.deleteArt': (_context, contentId, version) => piecesOnTv.deleteOne(tv(), contentId, version),
    'tvArt.deleteArtList': (_context, contentIds, versions) => piecesOnTv.delete(tv(), contentIds, versions),
    'tvArt.getMatteList': (_context, contentId = '') => tv().getMatteList(contentId),
    'tvArt.changeMatte': (_context, contentId, matteId, version) =>
      tv().changeMatte(contentId, matteId, version),
    'tvArt.getArtItemSettings': (_context, contentIds, options) =>
      library().getArtItemSettings(contentIds, options),
    'tvArt.applyMatteBulk': (_context, contentIds, matteId, versions) =>
      library().applyMatteBulk(contentIds, matteId, versions),
    'tvArt.getPhotoFilters': () => tv().getPhotoFilterList(),
    'tvArt.setPhotoFilter': (_context, contentId, filterName, version) =>
      tv().setPhotoFilter(contentId, filterName, version),
    'tvArt.applyFilterBulk': (_context, contentIds, filterName, versions) =>
      library().applyFilterBulk(contentIds, filterName, versions),
  }
}
