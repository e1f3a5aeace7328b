import type { Lan } from '../../platform/lan'
import type { ScriptedPage, ScriptedWindow } from '../../platform/scripted/window'
import { decode } from '../../shared/bridge/wire'
import { createMainWindow } from '../desktop/windows'
import { createHost } from '../host'
import { createTestHost, scriptedGround } from '../testHost'
import { defaultTimeLimits, type TvTimeLimits } from '../tv/timeLimits'
import { setupIpcHandlers } from './handlers'
import type { HandlerRegistry } from './registry'

export interface TestWindowOptions {
  limits?: Partial<TvTimeLimits>
  /** The folder of an earlier host, for a restart. */
  root?: string
  /** The address of an account server. */
  accountServer?: string
}

/** A host that answers a window without services of its own. */
export function createAnsweringHost(...given: Parameters<typeof createTestHost>) {
  const host = createTestHost(...given)
  setupIpcHandlers(host)
  const window = host.desktop.createWindow({} as ScriptedWindow['options'])
  host.windows.mainWindow = window
  return { ...host, window, ...talkOf(window.finishLoading(), host.handlers) }
}

/** A main window with all its services. */
export function openTestWindow(lan: Lan, { limits, root, accountServer }: TestWindowOptions = {}) {
  const ground = { ...scriptedGround(root ? { root } : {}, accountServer ? { accountServer } : {}), lan }
  const host = createHost(ground)
  host.storage.open()
  host.tvLink.limits = { ...defaultTimeLimits, probePause: 10, ...limits }
  setupIpcHandlers(host)
  const page = (createMainWindow(host) as ScriptedWindow).finishLoading()
  return {
    host,
    desktop: ground.desktop,
    ...talkOf(page, host.handlers),
    close() {
      host.ofWindow.mainConnection?.disconnect()
      host.ofWindow.pool?.disconnectAll()
    },
  }
}

/** What a page asks, and what it hears. */
function talkOf(page: ScriptedPage, handlers: HandlerRegistry) {
  return {
    ask: (name: string, ...args: unknown[]) => handlers.call(name, { page, fromAssistant: false }, args),
    askAsAssistant: (name: string, ...args: unknown[]) =>
      handlers.call(name, { page, fromAssistant: true }, args),
    heard: (name: string) =>
      page.sent
        .map((frame) => decode(frame) as [string, string, [Record<string, unknown>]])
        .flatMap(([, event, [payload]]) => (event === name ? [payload] : [])),
  }
}
