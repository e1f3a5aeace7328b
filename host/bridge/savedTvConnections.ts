import type { Host } from '../host'
import type { Handlers } from './registry'
import { newWakeReason } from '../tv/wakeReason'

/** Handlers for all saved TVs, although the names of their requests begin with "walls". */
export const savedTvConnectionHandlers = ({ pool }: Host): Handlers => {
  return {
    'walls.getStatus': () => pool.status(),
    'walls.retryOffline': (_context, tvKeys, { wakes = false } = {}) => {
      if (wakes && tvKeys) void pool.tryToReachAll(tvKeys, newWakeReason('a person opens its wall'))
      else pool.connectOfflineTvs(tvKeys)
    },
    'walls.updateOrientations': (_context, tvKeys) => pool.updateOrientations(tvKeys),
    'walls.getCurrentArt': (_context, tvKey) => pool.getCurrentArt(tvKey),
  }
}
