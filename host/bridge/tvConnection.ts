import type { TvConnectResult, TvRecord } from '../../shared/bridge/tv'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { WindowServices } from '../desktop/windowServices'
import type { Host } from '../host'
import { asSavedTv, getTvDisplayName, isSameTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { waitForScheduledTvAuthorization } from '../tv/link/tvAuthorization'
import { TvUnreachableError } from '../tv/tvErrors'
import type { Handlers, RequestContext } from './registry'

/** Fails while only the onboarding window is open, which has few services. */
export function ofMainWindow<T>(service: T | null): T {
  if (!service) throw new Error('TV connection is not available')
  return service
}

export const mainConnectionOf = ({ ofWindow }: { ofWindow: WindowServices }): SimpleTvConnection =>
  ofMainWindow(ofWindow.mainConnection)

export const tvConnectionHandlers = (host: Host): Handlers => ({
  'tvConnection.connect': async (context, tv, token, { unlessNeeded, byItself } = {}) => {
    const saved = asSavedTv(tv, (await host.settings.getSettings()).tv.selectedTVs)
    const connection = mainConnectionOf(host)
    const isTaken = (unlessNeeded && connection.neededFor) || (byItself && connection.inUse)
    if (isTaken && !isSameTv(connection.currentTv, saved)) return { success: false, reason: 'needed' }
    // Whoever asks for this TV wants it, whatever its viewer has chosen before.
    if (host.tvLink.tokens.forgetRefusal(saved.ip)) host.ofWindow.pool?.retryOffline(saved.ip)
    try {
      if (!unlessNeeded) return await connection.connect(saved, token)
      return await connectAndStay(connection, saved)
    } catch (error) {
      // An assistant tells of the failure itself.
      const isAsked = !byItself && !context.fromAssistant
      if (error instanceof TvUnreachableError && isAsked) await showUnreachable(host, context, saved)
      throw error
    }
  },
  'tvConnection.disconnect': () => mainConnectionOf(host).disconnect(),
  'tvConnection.getStatus': () => {
    const connection = mainConnectionOf(host)
    const { connectionState: state, currentTv: tv, inUse, neededFor } = connection
    const tvName = tv && getTvDisplayName(tv)
    // An address that the router has given away since would stand for another TV.
    const isAt = tv && asSavedTv(tv, host.settings.current().tv.selectedTVs).ip === tv.ip
    return { state, ip: isAt ? tv.ip : null, tvKey: connection.getTvKey(), tvName, inUse, neededFor }
  },
  'tvConnection.sendCommand': (_context, command) => mainConnectionOf(host).sendCommand(command),
  'tvConnection.setAutoReconnect': (_context, enabled) =>
    mainConnectionOf(host).setAutoReconnectEnabled(Boolean(enabled)),
})

/** Answers when the channel is open. Nobody takes it away while the TV's viewer is on the way to its Allow prompt. */
function connectAndStay(connection: SimpleTvConnection, tv: TvRecord): Promise<TvConnectResult> {
  const opened = connection.connect(tv)
  const stay = async () => {
    await opened
    await waitForScheduledTvAuthorization(connection)
  }
  connection.whileInUse('another picture', stay).catch(() => {})
  return opened
}

async function showUnreachable(
  { desktop, windows }: Host,
  { page }: RequestContext,
  tv: TvRecord,
): Promise<void> {
  const address = tv.ip ? `${tv.ip}:8001` : 'the selected TV'
  await desktop.showMessageBox(
    {
      type: 'warning',
      title: 'TV Not Reachable',
      message: `Couldn't reach ${tv.customName || tv.name || 'Your TV'}.`,
      detail: `Orvella couldn't reach ${address}.\n\nMake sure the TV is on, connected to the same network, and not asleep, then try again.`,
      buttons: ['OK'],
      defaultId: 0,
      cancelId: 0,
      noLink: true,
      icon: getDialogIcon(desktop),
    },
    page?.window ?? windows.getActiveWindow(),
  )
}
