import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { version } from '../package.json'
import { ChromiumDesktop } from '../platform/chromium/desktop'
import { livePage } from '../platform/chromium/livePage'
import { builtPage } from '../platform/chromium/pageServer'
import { createRealLan } from '../platform/lan/real'
import { createSimulatedLan } from '../platform/lan/simulated'
import { dataFolderName, readConfiguration } from './configuration'
import { guardAgainstBrokenOutputPipe } from './desktop/outputGuard'
import { startOrvella } from './main'

guardAgainstBrokenOutputPipe(process.stdout, process.stderr)

// From a source checkout the network leads into a simulated home; the real one has to be asked for.
const { env } = process
const configuration = readConfiguration(env)
const { opensRealNetwork } = configuration
const app = fileURLToPath(new URL('.', import.meta.url))

const desktop = new ChromiumDesktop({
  version,
  app,
  source: configuration.developmentMode ? await livePage(join(app, '..')) : builtPage(join(app, 'ui')),
  userData: env.ORVELLA_DATA || join(applicationData(), dataFolderName(configuration)),
  home: env.ORVELLA_HOME,
  downloads: env.ORVELLA_DOWNLOADS,
  loopbackOnly: !opensRealNetwork,
  devToolsPort: env.ORVELLA_DEVTOOLS_PORT ? Number(env.ORVELLA_DEVTOOLS_PORT) : undefined,
})
const lan = opensRealNetwork ? createRealLan() : await createSimulatedLan(env.ORVELLA_LAN || null)

const host = await startOrvella({ desktop, lan, configuration, argv: process.argv.slice(2) })

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    if (!host) process.exit(0)
    // Whoever ends the process from outside can't answer questions.
    host.quitting.isQuitting = true
    desktop.quit()
  })
}

function applicationData(): string {
  if (process.platform === 'win32') return env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return env.XDG_CONFIG_HOME || join(homedir(), '.config')
}
