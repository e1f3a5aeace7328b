import type { Host } from '../host'
import { asSavedTv } from '../tv/identity'
import type { Handlers } from './registry'
import { ofMainWindow } from './tvConnection'

/** Requests about the TVs that the window keeps connected. */
export const wallTvsHandlers = ({ windowServices, settings }: Host): Handlers => {
  const pool = () => ofMainWindow(windowServices.pool)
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
