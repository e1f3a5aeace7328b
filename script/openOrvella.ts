import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { readConfiguration } from '../host/configuration'
import type { Configuration } from '../host/configuration'
import { startOrvella } from '../host/main'
import { AppSettingsService } from '../host/storage/appSettingsService'
import { AtomicStorageService } from '../host/storage/atomicStorageService'
import { ChromiumDesktop } from '../platform/chromium/desktop'
import { createBuiltPageSource } from '../platform/chromium/pageServer/createBuiltPageSource'
import { connectPlaywright } from '../platform/chromium/testDesktop'
import type { Lan } from '../platform/lan'
import { startAccountServer } from '../simulators/account/accountServer'
import { startHome } from '../simulators/home'
import type { HomeOptions } from '../simulators/home'
import { buildAll } from './build.mjs'

interface OpenOptions extends HomeOptions {
  /** If false, Orvella opens the onboarding window, as for a new user. */
  isOnboarded?: boolean
}

export const guest = { email: 'guest@example.com', password: 'a-quiet-evening', displayName: 'Guest' }

/**
 * Starts the whole application for a test: the host, its window in a browser that the test controls, a simulated home
 * and an account server. Each call has its own data folder and servers, so test files can run at the same time. At
 * first, nobody is signed in and Orvella has no TVs; `addTvsAndSignIn` changes both.
 */
export async function openOrvella({ isOnboarded = true, ...homeOptions }: OpenOptions = {}) {
  await buildAll()
  const folder = mkdtempSync(join(tmpdir(), 'orvella-'))
  const userData = join(folder, 'data')
  mkdirSync(join(folder, 'Downloads'), { recursive: true })
  mkdirSync(userData)

  const [home, account] = await Promise.all([startHome(homeOptions), startAccountServer({ people: [guest] })])
  const configuration = readConfiguration({ API_BASE_URL: account.origin })
  if (isOnboarded)
    await storeOnboardingAsCompleted(userData, configuration.storeKey, join(folder, 'Downloads'))
  let run = await startHostAndWindow(folder, home.lan, configuration)

  return {
    get page() {
      return run.page
    },
    get host() {
      return run.host
    },
    get desktop() {
      return run.desktop
    },
    /** Connects to the new page after `page` was closed, for example after the onboarding. */
    nextPage: async (): Promise<Page> => (await connectPlaywright(userData)).page,
    home,
    account,
    folder,
    /** Quits Orvella, runs `meanwhile`, and starts Orvella again with the same data folder. */
    async restart(meanwhile: () => unknown = () => {}): Promise<void> {
      await run.quit()
      await meanwhile()
      run = await startHostAndWindow(folder, home.lan, configuration)
    },
    async end() {
      await run.quit()
      home.stop()
      await account.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

async function startHostAndWindow(folder: string, lan: Lan, configuration: Configuration) {
  const userData = join(folder, 'data')
  const app = fileURLToPath(new URL('../dist', import.meta.url))
  let noteEnd = () => {}
  const ended = new Promise<void>((resolve) => (noteEnd = resolve))
  const desktop = new ChromiumDesktop({
    version: '1.0.80',
    app,
    source: createBuiltPageSource(join(app, 'ui')),
    userData,
    home: folder,
    downloads: join(folder, 'Downloads'),
    loopbackOnly: true,
    devToolsPort: 0,
    display: 'headless',
    endProcess: noteEnd,
  })
  const host = await startOrvella({ desktop, lan, configuration, argv: [] })
  if (!host) throw new Error('Orvella did not start')
  const window = desktop.windows()[0]!
  if (!window.loaded) await new Promise<void>((resolve) => window.on('load-finished', resolve))
  return {
    page: (await connectPlaywright(userData)).page,
    host,
    desktop,
    async quit() {
      host.quitting.isQuitting = true
      desktop.quit()
      await ended
      // Stops the host's unfinished work. In the real application, this work ends with Orvella's process, but in tests,
      // the host runs in the test's process.
      host.pool.disconnectAll()
      host.storage['writable'] = false
    },
  }
}

/** Stores the library's folder, and that the onboarding is finished, so that Orvella starts with the main window. */
export async function storeOnboardingAsCompleted(
  userData: string,
  key: string,
  saveFolderPath: string,
): Promise<void> {
  const storage = new AtomicStorageService({ folder: userData, key })
  storage.openForWriting()
  await new AppSettingsService(storage).updateLibraryPreferences({ saveFolderPath })
  writeFileSync(join(userData, 'onboarding-complete'), '1')
}
