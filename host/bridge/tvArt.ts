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
  const connectionTo = (tv: TvRecord) => tvConnections.to(tv)
  const mattesAndFilters = (tv: TvRecord) => new TvMattesAndFilters(() => connectionTo(tv))

  return {
    'tvArt.getArtList': async (_context, tv) => {
      const { tv: listedBy, artList } = await sentArtReconciler.readArtListAndRemoveMissing(
        connectionTo(tv),
        {
          expectsArt: true,
        },
      )
      return sentArt.withDisplayTitles(listedBy, artList)
    },
    'tvArt.getCurrentArt': async (_context, tv) => {
      const connection = connectionTo(tv)
      const current = await connection.art.getSelectedPiece()
      return current && sentArt.withDisplayTitle(sentArtReconciler.savedOrConnectedTv(connection), current)
    },
    'tvArt.selectImage': (_context, tv, contentId, categoryId = null, show = true, version = null) =>
      show
        ? pieceActions.showAndCancelEarlierChoices(connectionTo(tv), { contentId, categoryId, version })
        : connectionTo(tv).art.selectImage(contentId, categoryId, false, version),
    'tvArt.deleteArt': (_context, tv, contentId, version) =>
      pieceActions.deleteOneOrThrow(connectionTo(tv), contentId, version),
    'tvArt.deleteArtList': (_context, tv, contentIds, versions) =>
      pieceActions.delete(connectionTo(tv), contentIds, versions),
    'tvArt.getMatteList': (_context, tv, contentId = '') => connectionTo(tv).art.getMatteList(contentId),
    'tvArt.changeMatte': (_context, tv, contentId, matteId, version) =>
      connectionTo(tv).art.changeMatte(contentId, matteId, version),
    'tvArt.getArtItemSettings': (_context, tv, contentIds, options) =>
      mattesAndFilters(tv).readMattesAndFilters(contentIds, options),
    'tvArt.applyMatteBulk': (_context, tv, contentIds, matteId, versions) =>
      mattesAndFilters(tv).applyMatteBulk(contentIds, matteId, versions),
    'tvArt.getPhotoFilters': (_context, tv) => connectionTo(tv).art.getPhotoFilterList(),
    'tvArt.setPhotoFilter': (_context, tv, contentId, filterName, version) =>
      connectionTo(tv).art.setPhotoFilter(contentId, filterName, version),
    'tvArt.applyFilterBulk': (_context, tv, contentIds, filterName, versions) =>
      mattesAndFilters(tv).applyFilterBulk(contentIds, filterName, versions),
  }
}
