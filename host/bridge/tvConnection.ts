import { randomUUID } from 'node:crypto'
import { tvNameOf } from '../../shared/tvName'
import type { Host } from '../host'
import { reachTvOrShowDialogAndThrow } from './reachTvOrShowDialogAndThrow'
import { newWakeReason } from '../tv/wakeReason'
import type { Handlers } from './registry'

export const tvConnectionHandlers = (
  host: Pick<Host, 'desktop' | 'pool' | 'tvConnections' | 'windows'>,
): Handlers => {
  const { pool, tvConnections } = host
  const connectedTv = () => pool.connectedTv
  /** Lets the user stop waiting for a TV. The keys are the ids that the window has given to its requests. */
  const waits = new Map<string, AbortController>()
  return {
    'tvConnection.connect': async (context, tv, { byItself = false, wakes } = {}) => {
      pool.setLastOpenedTv(tvConnections.keyOf(tv))
      // If the user has opened the TV's screen, `reach` first checks whether the TV still answers. A TV that has fallen
      // asleep without telling looks connected for a while, so without this check, it wouldn't be woken.
      if (!wakes && tvConnections.isConnected(tv)) return { success: true, reason: 'already_connected' }
      if (!byItself)
        await reachTvOrShowDialogAndThrow(host, context, tv, newWakeReason('a person clicks "Connect"'))
      else if (wakes) await tvConnections.reach(tv, newWakeReason('a person opens its screen'))
      else await pool.connectOnce(tvConnections.keyOf(tv))
      return { success: true }
    },
    'tvConnection.reach': async (context, tv, { wantedAt, waitId = randomUUID() } = {}) => {
      const reason = newWakeReason('a person sends or shows something on it', wantedAt)
      const wait = new AbortController()
      waits.set(waitId, wait)
      try {
        await reachTvOrShowDialogAndThrow(host, context, tv, reason, { signal: wait.signal })
      } finally {
        waits.delete(waitId)
      }
    },
    'tvConnection.stopWaiting': (_context, waitId) => waits.get(waitId)?.abort(),
    'tvConnection.disconnect': () => pool.setLastOpenedTv(null),
    'tvConnection.getStatus': () => {
      const connection = connectedTv()
      const { connectionState: state = 'disconnected', currentTv: tv = null } = connection ?? {}
      return {
        state,
        ip: tv?.ip ?? null,
        tvKey: connection?.getLastTvKey() ?? null,
        tvName: tv && tvNameOf(tv),
      }
    },
    'tvConnection.getAuthorizationPrompt': () => pool.shownPrompt,
    'tvConnection.closeAuthorizationPrompt': () => pool.hideShownPrompt(),
    'tvConnection.sendCommand': async (_context, command) => connectedTv()?.pressRemoteKey(command),
  }
}
