import type { TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import type { Host } from '../host'
import { reachTvOrShowDialog } from '../tv/reachTvOrShowDialog'
import { newWakeReason } from '../tv/wakeReason'
import type { Handlers } from './registry'

export const tvConnectionHandlers = (
  host: Pick<Host, 'desktop' | 'pool' | 'settings' | 'tvConnections' | 'windows'>,
): Handlers => {
  const { pool, settings, tvConnections } = host
  const connectedTv = () => pool.connectedTv
  /** The number of the last request that waits for a TV. */
  let waits = 0
  /**
   * The value of `waits` when the user last stopped waiting for a TV. Requests up to this number show no dialog any
   * more.
   */
  const stoppedAt = new Map<TvKey, number>()
  return {
    'tvConnection.connect': async (context, tv, { byItself = false, wakes } = {}) => {
      await settings.getSettings()
      pool.setConnectedTv(tvConnections.keyOf(tv))
      if (tvConnections.isConnected(tv)) return { success: true, reason: 'already_connected' }
      if (!byItself) await reachTvOrShowDialog(host, context, tv, newWakeReason('a person clicks "Connect"'))
      else if (wakes) await tvConnections.reach(tv, newWakeReason('a person opens its screen'))
      else await pool.connectOnce(tvConnections.keyOf(tv))
      return { success: true }
    },
    'tvConnection.reach': (context, tv, wantedAt) => {
      const tvKey = tvConnections.keyOf(tv)
      const wait = ++waits
      const reason = newWakeReason('a person sends or shows something on it', wantedAt)
      return reachTvOrShowDialog(host, context, tv, reason, {
        isWaiting: () => wait > (stoppedAt.get(tvKey) ?? 0),
      })
    },
    'tvConnection.stopWaiting': (_context, tv) => void stoppedAt.set(tvConnections.keyOf(tv), waits),
    'tvConnection.disconnect': () => pool.setConnectedTv(null),
    'tvConnection.getStatus': () => {
      const connection = connectedTv()
      const { connectionState: state = 'disconnected', currentTv: tv = null } = connection ?? {}
      return {
        state,
        ip: tv?.ip ?? null,
        tvKey: connection?.getTvKey() ?? null,
        tvName: tv && tvNameOf(tv),
      }
    },
    'tvConnection.getAuthorizationPrompt': () => pool.shownPrompt,
    'tvConnection.closeAuthorizationPrompt': () => pool.closePrompt(),
    'tvConnection.sendCommand': async (_context, command) => connectedTv()?.sendCommand(command),
  }
}
