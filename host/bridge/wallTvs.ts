import type { Host } from '../host'
import type { Handlers } from './registry'
import { newWakeReason } from '../tv/wakeReason'

/** These requests are for all saved TVs, also those that belong to no wall. */
export const wallTvsHandlers = ({ pool }: Host): Handlers => {
  return {
    'walls.getStatus': () => pool.status(),
    'walls.retryOffline': (_context, tvKeys, { wakes = false } = {}) => {
      if (wakes && tvKeys) void pool.reachAll(tvKeys, newWakeReason('a person opens its wall'))
      else pool.connectOfflineTvs(tvKeys)
    },
    'walls.updateOrientations': (_context, tvKeys) => pool.updateOrientations(tvKeys),
    'walls.getCurrentArt': (_context, tvKey) => pool.getCurrentArt(tvKey),
  }
}
