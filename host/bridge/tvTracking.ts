import type { ArtworkPresence } from '../../shared/bridge/sending'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import type { Handlers } from './registry'
import { isSameTv, tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'

/**
 * Handlers that say which TVs have which artworks. They also compare the record of sent art with the connected TV's
 * list of pieces. The window's lookups don't wait for this, because a TV may take seconds to send its list. If a piece
 * is no longer in the list, an event makes the window ask again.
 */
export const tvTrackingHandlers = ({ sentArt, sentArtReconciler, settings, pool }: Host): Handlers => {
  const authorizedConnection = () => {
    const connection = pool.connectedTv
    return connection?.state === 'ready' ? connection : null
  }
  const compareWithConnectedTv = async (failure: string): Promise<void> => {
    const connection = authorizedConnection()
    try {
      if (connection) await sentArtReconciler.readArtListAndRemoveMissing(connection)
    } catch (error) {
      console.warn(`[TVTracking] ${failure}:`, messageOf(error))
    }
  }
  /**
   * Leaves out TVs that the user has removed. The record of sent art keeps them, because the user may add them again.
   * The other TVs get their current names, because the record has the names that they had when the pictures were sent.
   */
  const presencesOnSavedTvs = (presences: readonly ArtworkPresence[]): ArtworkPresence[] => {
    const names = new Map(settings.current().tv.selectedTVs.map((tv) => [tvKeyOf(tv), tvNameOf(tv)]))
    return presences.map(({ tvs }) => ({
      tvs: tvs.flatMap((presence) => {
        const name = names.get(presence.tvKey)
        return name === undefined ? [] : { ...presence, name }
      }),
    }))
  }
  return {
    'tvTracking.getStatuses': async (_context, images = []) => {
      void compareWithConnectedTv('Failed to validate connected TV during status lookup')
      return presencesOnSavedTvs(await sentArt.findTvsWithSameFraming(images))
    },
    'tvTracking.getSourcePresence': async (_context, images = []) => {
      void compareWithConnectedTv('Failed to validate connected TV during presence lookup')
      return presencesOnSavedTvs(await sentArt.findTvsWithAnyFraming(images))
    },
    'tvTracking.getPrimaryTvArtworks': async () => {
      const tv = await settings.getPrimaryTv()
      if (!tv) return []
      if (isSameTv(authorizedConnection()?.currentTv, tv)) {
        await compareWithConnectedTv('Failed to validate primary TV tracking list')
      }
      return sentArt.getArtworksOnTv(tv)
    },
  }
}
