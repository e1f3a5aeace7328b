import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { registerHandlers } from '../host/bridge/handlers'
import type { Host } from '../host/host'
import { createTestHost } from '../host/testHost'
import { createBridgeClient } from '../shared/bridge/client'
import { installTestBridge } from '../ui/bridge'
import { startTestAccountServer } from '../ui/window/account/testAccountServer'

/** Lets the window's code send its requests to this host. */
export function connectWindowCode(host: Pick<Host, 'handlers'>) {
  const context = { page: null, fromAssistant: false }
  const connection = {
    ask: async (name: string, args: unknown[]) =>
      structuredClone(await host.handlers.call(name, context, structuredClone(args))),
    askBlocking: (name: string, args: unknown[]) => host.handlers.callSynchronousOrReturnFailure(name, args),
    tell: () => {},
    listen: () => () => {},
    removeListeners: () => {},
  }
  installTestBridge(
    createBridgeClient(connection, {
      flags: { onboardingComplete: true },
      isMAS: false,
      isWindowsStore: false,
      isStoreBuild: false,
    }),
  )
}

/**
 * Starts a host with an empty library and a simulated account server, and connects the window's code to them. For tests
 * that run without a browser.
 */
export async function startTestHostAndAccount(people: Parameters<typeof startTestAccountServer>[0]) {
  localStorage.clear()
  const server = await startTestAccountServer(people)
  const host = createTestHost({}, { accountServer: server.origin })
  registerHandlers(host)
  connectWindowCode(host)
  const { pictures } = host.desktop.paths
  const saveFolderPath = join(pictures, 'Orvella')
  mkdirSync(saveFolderPath, { recursive: true })
  await host.library.updateLibraryPreferences({ saveFolderPath })
  return { server, host, pictures }
}
