import type { Host } from '../host'
import type { Handlers } from './registry'
import { ofMainWindow } from './tvConnection'

/** Requests about the connections to the saved TVs. */
export const wallTvsHandlers = ({ windowServices }: Host): Handlers => {
  const pool = () => ofMainWindow(windowServices.pool)
  return {
    'walls.getStatus': () => pool().status(),
    'walls.retryOffline': () => pool().retryOffline(),
    'walls.getCurrentArt': (_context, tvKey) => pool().getCurrentArt(tvKey),
  }
}
