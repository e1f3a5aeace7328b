import type { Host } from '../host'
import type { Handlers } from './registry'

/** Requests about the connections to the saved TVs. */
export const wallTvsHandlers = ({ pool }: Host): Handlers => {
  return {
    'walls.getStatus': () => pool.status(),
    'walls.retryOffline': (_context, tvKeys, options) => pool.connectOfflineTvs(tvKeys, options),
    'walls.getCurrentArt': (_context, tvKey) => pool.getCurrentArt(tvKey),
  }
}
