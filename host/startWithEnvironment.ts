import { dirname, join, relative } from 'node:path'
import { version } from '../package.json'
import { ChromiumDesktop } from '../platform/chromium/desktop'
import { createDevelopmentPageSource } from '../platform/chromium/pageServer/createDevelopmentPageSource'
import { createBuiltPageSource } from '../platform/chromium/pageServer/createBuiltPageSource'
import { createRealLan } from '../platform/lan/real'
import { connectToSimulatedLan } from '../platform/lan/simulated'
import { allowOnlyLoopbackTcpConnections } from '../platform/lan/loopbackOnly'
import { reachWebsitesLikeBrowsers } from '../platform/lan/websites'
import { FeedUpdater } from '../platform/updater/feedUpdater'
import { readConfiguration, type Configuration } from './configuration'
import { defaultDataFolder } from './dataFolder'
import { guardAgainstBrokenOutputPipe } from './brokenOutputGuard'
import { readPackagedSettings } from './packagedSettings'
import { toLoggable } from './storage/toLoggable'

/**
 * Starts Orvella with these environment variables. `laterEnvironment` resolves to further variables that aren't known
 * yet, such as the address of a simulated home that is still starting.
 */
export async function startWithEnvironment(
  environment: NodeJS.ProcessEnv,
  builtFolder: string,
  laterEnvironment: Promise<NodeJS.ProcessEnv> = Promise.resolve({}),
  /** Prints a text in the terminal from which Orvella was started. */
  tell?: (text: string) => void,
): Promise<void> {
  guardAgainstBrokenOutputPipe(process.stdout, process.stderr)
  // An error in background work that nothing handles is logged, and must not end the host.
  process.on('unhandledRejection', (reason) =>
    console.error('[Host] Failed in the background:', toLoggable(reason)),
  )
  const argv = process.argv.slice(2)
  const packaged = readPackagedSettings(builtFolder)
  const env = { ...packaged, ...environment }
  const { developmentMode, opensRealNetwork, smokeTest } = readConfiguration(env)
  if (opensRealNetwork) reachWebsitesLikeBrowsers()
  else allowOnlyLoopbackTcpConnections()
  const desktop = new ChromiumDesktop({
    version,
    isPackaged: packaged !== null,
    app: builtFolder,
    source: developmentMode
      ? await createDevelopmentPageSource(join(builtFolder, '..'))
      : createBuiltPageSource(join(builtFolder, 'ui')),
    userData: env.ORVELLA_DATA || defaultDataFolder({ developmentMode, env }),
    home: env.ORVELLA_HOME,
    downloads: env.ORVELLA_DOWNLOADS,
    loopbackOnly: !opensRealNetwork,
    tell,
    devToolsPort: env.ORVELLA_DEVTOOLS_PORT ? Number(env.ORVELLA_DEVTOOLS_PORT) : undefined,
  })
  if (!smokeTest) await desktop.startBrowserEarly(argv)
  // Most of the program is loaded only here, while the browser is starting.
  const { startOrvella } = await import('./main')

  const all = { ...env, ...(await laterEnvironment) }
  const configuration = readConfiguration(all)
  const lan = opensRealNetwork ? createRealLan() : await connectToSimulatedLan(all.ORVELLA_LAN || null)
  const updater = packaged ? createUpdaterIfConfigured(desktop, configuration) : undefined
  const host = await startOrvella({ desktop, lan, configuration, updater, argv })

  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      if (!host) process.exit(0)
      // Skips the confirmation dialog, because the system may send this signal while the user is away.
      host.quitting.isQuitting = true
      desktop.quit()
    })
  }
}

/**
 * Returns the updater, or undefined if the update feed or its key isn't set. The updater replaces the folder above
 * `app`, which contains the whole packaged copy.
 */
function createUpdaterIfConfigured(
  desktop: ChromiumDesktop,
  configuration: Configuration,
): FeedUpdater | undefined {
  const { updateFeed: feed, updateKey: publicKey } = configuration
  if (!feed || !publicKey) return undefined
  const { app } = desktop.paths
  const folder = dirname(app)
  return new FeedUpdater({
    desktop,
    feed,
    publicKey,
    folder,
    command: [relative(folder, process.execPath), relative(folder, join(app, 'orvella.js'))],
    swapProgram: join(app, 'swapCopies.js'),
  })
}
