import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type BrowserContext, type Page } from 'playwright-core'
import { readConfiguration } from '../../host/configuration'
import type { Artwork } from '../../shared/artwork'
import type { appStore } from '../../ui/appStore'
import { headlessBrowserOptions } from '../launchBrowser'
import { storeOnboardingAsCompleted } from '../openOrvella'
import { stepTimeoutMs } from '../stepTimeout'

const program = fileURLToPath(new URL('../../dist/orvella.js', import.meta.url))

/** The parts of the window's state that the tests in this folder check. */
export interface StoreState {
  user: string | null
  collections: {
    id: string
    name: string
    emoji: string
    color: string
    isMissing: boolean
    /** The collection's pictures on the account: the id of each row, and the id of its picture in the art catalogue. */
    rows: { id: string; art: string }[]
    files: Artwork[]
  }[]
  tvs: string[]
}

/**
 * Simulates one of a household's computers. Each computer has its own folders, a process of Orvella that tests can
 * kill, and a browser that shows the window's page.
 */
export class Computer {
  readonly name: string
  readonly pictures: string
  /** The folder that contains the library. Tests can take this folder away, like an external drive. */
  readonly drive: string
  private host: ChildProcess | null = null
  private browser: BrowserContext | null = null
  private page: Page | null = null

  constructor(
    private readonly folder: string,
    private readonly accountServer: string,
  ) {
    this.name = basename(folder)
    this.pictures = join(folder, 'home', 'Pictures')
    this.drive = join(folder, 'drive')
  }

  async setUpAndStart(): Promise<void> {
    const data = join(this.folder, 'data')
    for (const path of [data, this.pictures, this.drive]) mkdirSync(path, { recursive: true })
    await storeOnboardingAsCompleted(data, readConfiguration({}).storeKey, this.drive)
    await this.startOrvella()
  }

  async startOrvella(): Promise<void> {
    const env = {
      ...process.env,
      DISPLAY: '',
      WAYLAND_DISPLAY: '',
      ORVELLA_DATA: join(this.folder, 'data'),
      ORVELLA_HOME: join(this.folder, 'home'),
      API_BASE_URL: this.accountServer,
    }
    const host = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'ignore'] })
    this.host = host
    let printed = ''
    const address = await new Promise<string>((resolve, reject) => {
      host.once('exit', () => reject(new Error(`Orvella ended at its start: ${printed}`)))
      host.stdout.on('data', (text) => {
        printed += String(text)
        const [found] = /http:\S+key=\S+/.exec(printed) ?? []
        if (found) resolve(found)
      })
    })
    this.browser ??= await chromium.launchPersistentContext(
      join(this.folder, 'browser'),
      headlessBrowserOptions(),
    )
    this.browser.setDefaultTimeout(stepTimeoutMs)
    this.page ??= this.browser.pages()[0]!
    await this.page.goto(address)
    await this.page.locator('aside').waitFor()
    await this.page.waitForFunction(exposeStore)
  }

  /** Kills Orvella's process, if it is running. The browser stays open. */
  async killOrvella(): Promise<void> {
    const { host } = this
    if (!host || host.exitCode !== null || host.signalCode !== null) return
    const ended = once(host, 'exit')
    host.kill('SIGKILL')
    await ended
  }

  /**
   * Runs a task while the drive that contains the library is disconnected. Returns the names of the files that Orvella
   * wrote to the drive's path meanwhile.
   */
  async listFilesWrittenWithoutDrive(task: () => Promise<unknown>): Promise<string[]> {
    const away = `${this.drive} away`
    renameSync(this.drive, away)
    try {
      await task()
      return existsSync(this.drive) ? [this.drive, ...readdirSync(this.drive)] : []
    } finally {
      rmSync(this.drive, { recursive: true, force: true })
      renameSync(away, this.drive)
    }
  }

  async close(): Promise<void> {
    await this.killOrvella()
    await this.browser?.close()
  }

  /** Calls an action of the window's store, such as "userCollections.saveCollection". */
  callStoreAction<Result = unknown>(action: string, payload?: unknown): Promise<Result> {
    return this.page!.evaluate(
      async ([path, given]) => {
        let found: unknown = window.orvellaStore!.getActions()
        for (const name of path!.toString().split('.')) found = (found as Record<string, unknown>)[name]
        return (await (found as (payload: unknown) => unknown)(given)) as never
      },
      [action, payload] as const,
    )
  }

  readStoreState(): Promise<StoreState> {
    return this.page!.evaluate(() => {
      const { auth, userCollections, tvManagement } = window.orvellaStore!.getState()
      return {
        user: auth.user?.email ?? null,
        collections: userCollections.collections.map((one) => ({
          id: one.id,
          name: one.name,
          emoji: one.emoji,
          color: one.color,
          isMissing: Boolean(one.serverRowMissing),
          rows: one.remoteImages.map((row) => ({ id: String(row.id), art: String(row.original?.id) })),
          files: one.localArtifacts,
        })),
        tvs: tvManagement.selectedTVs.map(({ ip }) => ip),
      }
    })
  }
}

type WindowStore = Pick<typeof appStore, 'getActions' | 'getState'>

declare global {
  interface Window {
    orvellaStore?: WindowStore
  }
}

/**
 * Finds the page's store in React's internal data, and makes it available as `window.orvellaStore`. Returns true once
 * the store knows whether a user is signed in. Runs in the page.
 */
function exposeStore(): boolean {
  interface Fiber {
    memoizedProps?: { value?: Partial<WindowStore> } | null
    child?: Fiber
    sibling?: Fiber
    stateNode?: { current?: Fiber }
  }
  const root = document.getElementById('root') as unknown as Record<string, Fiber>
  const key = Object.keys(root).find((name) => name.startsWith('__reactContainer'))
  const waiting = key ? [root[key]!.stateNode?.current ?? root[key]!] : []
  for (let fiber = waiting.pop(); fiber; fiber = waiting.pop()) {
    const value = fiber.memoizedProps?.value
    if (value?.getActions && value.getState) {
      window.orvellaStore = value as WindowStore
      return window.orvellaStore.getState().auth.hasResolvedSession
    }
    if (fiber.sibling) waiting.push(fiber.sibling)
    if (fiber.child) waiting.push(fiber.child)
  }
  return false
}
