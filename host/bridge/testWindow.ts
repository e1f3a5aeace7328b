import type { Lan } from '../../platform/lan'
import type { ScriptedWindow } from '../../platform/scripted/window'
import { decode } from '../../shared/bridge/wire'
import { createMainWindow } from '../desktop/windows'
import { createHost } from '../host'
import { scriptedGround } from '../testHost'
import { defaultTimeLimits, type TvTimeLimits } from '../tv/timeLimits'
import { setupIpcHandlers } from './handlers'

export interface TestWindowOptions {
  limits?: Partial<TvTimeLimits>
  /** The folder of an earlier host, for a restart. */
  root?: string
  /** The address of an account server. */
  accountServer?: string
}

/** A main window with all its services, for tests: what its page asks, and what it hears. */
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
    heard: (name: string) =>
      page.sent
        .map((frame) => decode(frame) as [string, string, [Record<string, unknown>]])
        .flatMap(([, event, [payload]]) => (event === name ? [payload] : [])),
    ask: (name: string, ...args: unknown[]) => host.handlers.call(name, { page, fromAssistant: false }, args),
    askAsAssistant: (name: string, ...args: unknown[]) =>
      host.handlers.call(name, { page, fromAssistant: true }, args),
    close() {
      host.ofWindow.mainConnection?.disconnect()
      host.ofWindow.pool?.disconnectAll()
    },
  }
}
