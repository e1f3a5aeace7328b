import type { LoginItemSettings } from '../../platform/desktop'
import type { Lan } from '../../platform/lan'
import type { ScriptedPage, ScriptedWindow } from '../../platform/scripted/window'
import type { TvRecord } from '../../shared/bridge/tv'
import { decodeFrame } from '../../shared/bridge/wire'
import { createMainWindow } from '../desktop/applicationWindows'
import { createHost } from '../host'
import { createTestHost, scriptedHostOptions } from '../testHost'
import { eventually } from '../../script/eventually'
import { defaultTimeLimits, type PoolTimeLimits, type TvTimeLimits } from '../tv/timeLimits'
import { registerHandlers } from './handlers'
import type { HandlerRegistry } from './registry'

export interface TestWindowOptions {
  limits?: Partial<TvTimeLimits>
  poolLimits?: Partial<PoolTimeLimits>
  /** The `root` of an earlier host's scripted desktop. The new host then has the same data, as after a restart. */
  root?: string
  /** Says whether the system has opened Orvella at login. By default, the user has opened it. */
  loginItem?: LoginItemSettings
  /** The address of a simulated account server. Without it, the host can't reach any account server. */
  accountServer?: string
}

/**
 * Creates a host that answers requests, and a page that sends them. The host has no TV connections and no home network.
 */
export function createTestHostWithPage(...given: Parameters<typeof createTestHost>) {
  const host = createTestHost(...given)
  registerHandlers(host)
  const window = host.desktop.createWindow({} as ScriptedWindow['options'])
  host.windows.mainWindow = window
  return { ...host, window, ...createPageClient(window.finishLoading(), host.handlers) }
}

/**
 * Creates a host and its main window. The host can reach the simulated TVs of `lan`, but connects a TV only after the
 * TV was saved.
 */
export function createTestHostWithTvs(
  lan: Lan,
  { limits, poolLimits, root, loginItem, accountServer }: TestWindowOptions = {},
) {
  const options = {
    ...scriptedHostOptions({ ...(root && { root }), loginItem }, accountServer ? { accountServer } : {}),
    lan,
    poolLimits: { look: 5, ...poolLimits },
  }
  const host = createHost(options)
  host.storage.openForWriting()
  host.tvServices.limits = { ...defaultTimeLimits, probePause: 10, ...limits }
  registerHandlers(host)
  const page = (createMainWindow(host) as ScriptedWindow).finishLoading()
  const talk = createPageClient(page, host.handlers)

  /** Waits until the host has a connection to each saved TV, and knows how the TV hangs. */
  const connectSavedTvs = async () => {
    const { selectedTVs } = host.settings.current().tv
    await eventually(() => selectedTVs.map((tv) => host.tvConnections.to(tv)))
    await host.pool.updateOrientations(selectedTVs.map((tv) => host.tvConnections.keyOf(tv)))
  }
  return {
    host,
    desktop: options.desktop,
    ...talk,
    connectSavedTvs,
    /** Saves the given TVs and connects them. The first one becomes the primary TV. */
    async saveTvs(...selectedTVs: TvRecord[]) {
      await talk.ask('settings.updateTvPreferences', { selectedTVs, primaryTvIp: selectedTVs[0]?.ip })
      await connectSavedTvs()
    },
    close() {
      host.pool.disconnectAll()
    },
  }
}

/**
 * Functions for tests: they send requests as the page does, and return the events that the host has sent to the page.
 */
function createPageClient(page: ScriptedPage, handlers: HandlerRegistry) {
  return {
    ask: (name: string, ...args: unknown[]) => handlers.call(name, { page, fromAssistant: false }, args),
    askAsAssistant: (name: string, ...args: unknown[]) =>
      handlers.call(name, { page, fromAssistant: true }, args),
    heard: (name: string) =>
      page.sent
        .map((frame) => decodeFrame(frame) as [string, string, [Record<string, unknown>]])
        .flatMap(([, event, [payload]]) => (event === name ? [payload] : [])),
  }
}
