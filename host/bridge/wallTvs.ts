import type { Host } from '../host'
import { asSavedTv } from '../tv/identity'
import type { TvConnectionPool } from '../tv/tvConnectionPool'
import type { Handlers } from './registry'

/** The TVs that stay connected beside the main one. */
export const wallTvsHandlers = ({ ofWindow, settings }: Host): Handlers => {
  const pool = (): TvConnectionPool => {
    if (!ofWindow.pool) throw new Error('TV connection is not available')
    return ofWindow.pool
  }
  return {
    'walls.connectTvs': async (_context, targets = []) => {
      const saved = (await settings.getSettings()).tv.selectedTVs
      return pool().sync(targets.map(({ tvKey, tv }) => ({ tvKey, tv: asSavedTv(tv ?? {}, saved) })))
    },
    'walls.getStatus': () => pool().status(),
    'walls.retryOffline': () => pool().retryOffline(),
    'walls.getCurrentArt': (_context, tvKey) => pool().getCurrentArt(tvKey),
  }
}
