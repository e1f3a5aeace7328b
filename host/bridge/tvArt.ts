import type { TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import { TvMattesAndFilters } from '../tv/art/mattesAndFilters'
import type { Handlers } from './registry'

export const tvArtHandlers = ({
  sentArt,
  sentArtReconciler,
  pieceActions,
  tvConnections,
}: Host): Handlers => {
  const on = (tv: TvRecord) => tvConnections.to(tv)
  const mattesAndFilters = (tv: TvRecord) => new TvMattesAndFilters(() => on(tv))

  return {
    'tvArt.getArtList': async (_context, tv) => {
      const { tv: listedBy, artList } = await sentArtReconciler.readArtListAndRemoveMissing(on(tv), {
        expectsArt: true,
      })
      return sentArt.withDisplayTitles(listedBy, artList)
    },
    'tvArt.getCurrentArt': async (_context, tv) => {
      const connection = on(tv)
      const current = await connection.art.getSelectedPiece()
      return current && sentArt.withDisplayTitle(sentArtReconciler.savedOrConnectedTv(connection), current)
    },
    'tvArt.selectImage': (_context, tv, contentId, categoryId = null, show = true, version = null) =>
      show
        ? pieceActions.showAndCancelEarlierChoices(on(tv), { contentId, categoryId, version })
        : on(tv).art.selectImage(contentId, categoryId, false, version),
    'tvArt.deleteArt': (_context, tv, contentId, version) =>
      pieceActions.deleteOneOrThrow(on(tv), contentId, version),
    'tvArt.deleteArtList': (_context, tv, contentIds, versions) =>
      pieceActions.delete(on(tv), contentIds, versions),
    'tvArt.getMatteList': (_context, tv, contentId = '') => on(tv).art.getMatteList(contentId),
    'tvArt.changeMatte': (_context, tv, contentId, matteId, version) =>
      on(tv).art.changeMatte(contentId, matteId, version),
    'tvArt.getArtItemSettings': (_context, tv, contentIds, options) =>
      mattesAndFilters(tv).readMattesAndFilters(contentIds, options),
    'tvArt.applyMatteBulk': (_context, tv, contentIds, matteId, versions) =>
      mattesAndFilters(tv).applyMatteBulk(contentIds, matteId, versions),
    'tvArt.getPhotoFilters': (_context, tv) => on(tv).art.getPhotoFilterList(),
    'tvArt.setPhotoFilter': (_context, tv, contentId, filterName, version) =>
      on(tv).art.setPhotoFilter(contentId, filterName, version),
    'tvArt.applyFilterBulk': (_context, tv, contentIds, filterName, versions) =>
      mattesAndFilters(tv).applyFilterBulk(contentIds, filterName, versions),
  }
}
