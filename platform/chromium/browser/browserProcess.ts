import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { DevTools } from './devTools'

export interface Bounds {
  left: number
  top: number
  width: number
  height: number
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** A page in the browser, visible or hidden. */
export interface Tab {
  readonly targetId: string
  readonly sessionId: string
}

export interface BrowserEvents {
  onTabClosed(tab: Tab): void
  onTabCrashed(tab: Tab): void
  /** Called when the user tries to close a page that still has work to finish. */
  onLeavingRefused(tab: Tab): void
  /**
   * Called when the page or another program tries to open an address in this browser that isn't one of Orvella's pages.
   * `opensWindow` is true if it would open in a new window.
   */
  onOutsideAddress(address: string, opensWindow?: boolean): void
  onExit(crashed: boolean): void
}

interface TargetInfo {
  targetId: string
  type: string
  url: string
}

// The time limit for opening a window. It is long, because the computer may be slow or busy.
const NEW_WINDOW_MS = 120_000
const END_MS = 10_000
/** How long Orvella waits after the last page was closed, to find out whether the whole browser is quitting. */
const QUIT_MS = 1000
/** The exit code of programs that Windows has ended because the user signs out or shuts the computer down. */
const ENDED_BY_WINDOWS = 0x40010004

/** A running browser with its own profile, which Orvella controls over a pipe. */
export class BrowserProcess {
  private readonly tabs: Tab[] = []
  private readonly targets = new Map<string, TargetInfo>()
  /**
   * The id of the page that was last at each address. Closed pages stay in this map, so that `waitForNewTab` notices if
   * the user has already closed the page.
   */
  private readonly lastTargetAt = new Map<string, string>()
  private readonly targetListeners = new Set<(target: TargetInfo) => void>()
  /**
   * The sessions of tabs that the host closes or reloads. Their pages can't prevent this, even with unfinished work.
   */
  private readonly leaving = new Set<string>()
  /** The sessions of tabs that the user reloads. Their pages can prevent this if they have unfinished work. */
  private readonly reloading = new Set<string>()
  private readonly exited: Promise<void>
  private ending = false

  private constructor(
    private readonly process: ChildProcess,
    private readonly tools: DevTools,
    private readonly origin: string,
    private readonly events: BrowserEvents,
  ) {
    this.exited = new Promise((resolve) => {
      process.on('exit', (code) => {
        resolve()
        if (!this.ending) events.onExit(code !== 0 && code !== ENDED_BY_WINDOWS)
      })
    })
    this.listenToBrowser()
  }

  /**
   * Starts a browser. Rejects if the browser ends at once, which happens while an earlier browser still uses the same
   * profile.
   */
  static async start(
    program: string,
    flags: string[],
    origin: string,
    events: BrowserEvents,
  ): Promise<BrowserProcess> {
    const stdio = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] as const
    const child = spawn(program, flags, { stdio: [...stdio], env: darkEnvironment() })
    const failure = new Promise<never>((_resolve, reject) => {
      child.on('error', reject)
      child.on('exit', () => reject(new Error('The browser ended while it started')))
    })
    const tools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
    const browser = new BrowserProcess(child, tools, origin, events)
    await Promise.race([tools.send('Target.setDiscoverTargets', { discover: true }), failure])
    failure.catch(() => {})
    return browser
  }

  /** Opens another window in the browser that already runs on the profile in `flags`. */
  static openInRunningBrowser(program: string, flags: string[]): void {
    spawn(program, flags, { stdio: 'ignore', env: darkEnvironment() }).on('error', (error) =>
      console.error('[Desktop] A window could not be opened:', error),
    )
  }

  /**
   * Waits for a new page. `startAddress` is its first address, which no other page has. The page may already have
   * redirected to `redirectAddress`. Rejects if the user has closed the page.
   */
  async waitForNewTab(startAddress: string, redirectAddress: string): Promise<Tab> {
    const known = this.lastTargetAt.get(startAddress)
    if (known && !this.targets.has(known)) throw new Error('The window was closed before it was ready')
    const { targetId } = await this.waitForNewTarget([startAddress, redirectAddress])
    const { sessionId } = await this.tools.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    })
    const tab = { targetId, sessionId }
    this.tabs.push(tab)
    await Promise.all([
      this.tools.send('Page.enable', {}, sessionId),
      this.tools.send('Inspector.enable', {}, sessionId),
      this.tools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }, sessionId),
    ])
    return tab
  }

  listOpenTabs(): Tab[] {
    return [...this.tabs]
  }

  /** Opens a tab. `waitForNewTab` returns it. */
  async createTab(address: string): Promise<void> {
    await this.tools.send('Target.createTarget', { url: address })
  }

  command<T = Record<string, unknown>>(
    tab: Tab,
    method: string,
    parameters: Record<string, unknown> = {},
  ): Promise<T> {
    return this.tools.send<T>(method, parameters, tab.sessionId)
  }

  /** Sets a cookie for all current and future pages of this browser. */
  async setCookie(cookie: Record<string, unknown>): Promise<void> {
    await this.tools.send('Storage.setCookies', { cookies: [cookie] })
  }

  /** Removes the word "Headless" from the user agent, because some picture servers refuse headless browsers. */
  async hideHeadlessUserAgent(tab: Tab): Promise<void> {
    const { userAgent } = await this.tools.send<{ userAgent: string }>('Browser.getVersion')
    await this.command(tab, 'Emulation.setUserAgentOverride', {
      userAgent: userAgent.replace('Headless', ''),
    })
  }

  async boundsAndStateOf(tab: Tab): Promise<{ bounds: Bounds; state: WindowState }> {
    const { bounds } = await this.getWindowIdAndBounds(tab)
    const { windowState, ...place } = bounds
    return { bounds: place, state: windowState }
  }

  /** The part of the screen that windows can use, which excludes taskbars. */
  async usableScreenOf(tab: Tab): Promise<Bounds> {
    try {
      const { result } = await this.command<{ result: { value: Bounds } }>(tab, 'Runtime.evaluate', {
        expression:
          '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
        returnByValue: true,
      })
      return result.value
    } catch (error) {
      // The start page was redirected to the real page before it could answer, so this asks the new page.
      if (error instanceof Error && error.message.includes('navigated')) return this.usableScreenOf(tab)
      throw error
    }
  }

  /** Returns the path of a file that the page has stored in its global `heldFiles`. */
  async pathOfHeldFile(tab: Tab, fileNumber: number): Promise<string | null> {
    const expression = `globalThis.heldFiles?.[${Number(fileNumber)}]`
    const { result } = await this.command<{ result: { objectId?: string } }>(tab, 'Runtime.evaluate', {
      expression,
    })
    const { objectId } = result
    if (!objectId) return null
    const { path } = await this.command<{ path: string }>(tab, 'DOM.getFileInfo', { objectId })
    await this.command(tab, 'Runtime.releaseObject', { objectId })
    return path || null
  }

  async setBounds(tab: Tab, bounds: Partial<Bounds> & { windowState?: WindowState }): Promise<void> {
    const { windowId } = await this.getWindowIdAndBounds(tab)
    await this.tools.send('Browser.setWindowBounds', { windowId, bounds })
  }

  /** Closes the page even if it still has work to finish. */
  async closeTab(tab: Tab): Promise<void> {
    this.leaving.add(tab.sessionId)
    await this.tools.send('Target.closeTarget', { targetId: tab.targetId })
  }

  openDevTools(tab: Tab): Promise<unknown> {
    return this.tools.send('Target.openDevTools', { targetId: tab.targetId })
  }

  /** Reloads the page unless it still has work to finish. */
  async reloadUnlessBusy(tab: Tab): Promise<void> {
    this.reloading.add(tab.sessionId)
    await this.command(tab, 'Page.reload')
  }

  /** Reloads the page even if it still has work to finish. */
  async reload(tab: Tab): Promise<void> {
    this.leaving.add(tab.sessionId)
    await this.command(tab, 'Page.reload')
  }

  /**
   * If the browser has no page any more, waits a moment for its end. When the user quits a browser on a Mac, or the
   * system does it at shutdown, the browser first closes its pages, as if the user had only closed the window. Without
   * this wait, Orvella would then start a new browser.
   */
  async waitForEndIfWithoutPages(): Promise<void> {
    if (this.tabs.length > 0) return
    const stop = new AbortController()
    await Promise.race([this.exited, pause(QUIT_MS, undefined, stop).catch(() => {})])
    stop.abort()
  }

  /** Asks the browser to close, so that it saves the data of its pages. Kills the browser if it doesn't end in time. */
  async end(): Promise<void> {
    this.ending = true
    for (const tab of this.tabs) this.leaving.add(tab.sessionId)
    this.tools.send('Browser.close').catch(() => {})
    const killTimer = setTimeout(() => this.process.kill('SIGKILL'), END_MS)
    await this.exited
    clearTimeout(killTimer)
  }

  private async getWindowIdAndBounds(tab: Tab) {
    return this.tools.send<{ windowId: number; bounds: Bounds & { windowState: WindowState } }>(
      'Browser.getWindowForTarget',
      { targetId: tab.targetId },
    )
  }

  private waitForNewTarget(addresses: string[]): Promise<TargetInfo> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('The browser opened no window')), NEW_WINDOW_MS)
      void this.exited.then(() => {
        clearTimeout(timer)
        reject(new Error('The browser has ended'))
      })
      const resolveIfAwaited = (target: TargetInfo) => {
        const isNew = this.tabs.every(({ targetId }) => targetId !== target.targetId)
        if (!isNew || !addresses.includes(target.url)) return
        clearTimeout(timer)
        this.targetListeners.delete(resolveIfAwaited)
        resolve(target)
      }
      this.targetListeners.add(resolveIfAwaited)
      this.targets.forEach(resolveIfAwaited)
    })
  }

  private listenToBrowser(): void {
    const onTargetCreatedOrChanged = ({ targetInfo }: Record<string, unknown>) => {
      const target = targetInfo as TargetInfo
      if (target.type !== 'page') return
      const before = this.targets.get(target.targetId)
      this.targets.set(target.targetId, target)
      this.lastTargetAt.set(target.url, target.targetId)
      this.targetListeners.forEach((listener) => listener(target))
      // While a page that isn't Orvella's closes, the browser may report it again, for example with a new title. Only
      // the first report counts, so that the page's address is opened only once in the user's browser.
      const isLeaving = before && this.isForeign(before)
      if (this.isForeign(target) && !isLeaving) void this.closeForeignAndReportAddress(target)
    }
    this.tools.on('Target.targetCreated', onTargetCreatedOrChanged)
    this.tools.on('Target.targetInfoChanged', onTargetCreatedOrChanged)
    this.tools.on('Target.targetDestroyed', ({ targetId }) => {
      this.targets.delete(targetId as string)
      const index = this.tabs.findIndex((tab) => tab.targetId === targetId)
      const [tab] = index < 0 ? [] : this.tabs.splice(index, 1)
      if (tab && !this.ending) this.events.onTabClosed(tab)
    })
    this.onTab('Inspector.targetCrashed', (tab) => this.events.onTabCrashed(tab))
    this.onTab('Page.javascriptDialogOpening', (tab, { type }) => {
      const accept = type !== 'beforeunload' || this.leaving.delete(tab.sessionId)
      void this.command(tab, 'Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (!accept && !this.reloading.delete(tab.sessionId)) this.events.onLeavingRefused(tab)
    })
    // `leaving` and `reloading` were about the tab's last page. The new page can prevent closing and reloading again if
    // it has unfinished work.
    this.onTab('Page.frameNavigated', (tab) => {
      this.leaving.delete(tab.sessionId)
      this.reloading.delete(tab.sessionId)
    })
    this.onTab('Fetch.requestPaused', (tab, { requestId, request }) => {
      const { url } = request as { url: string }
      const isOwn = url.startsWith(`${this.origin}/`)
      const [method, more] = isOwn
        ? ['Fetch.continueRequest', {}]
        : ['Fetch.failRequest', { errorReason: 'Aborted' }]
      void this.command(tab, method, { requestId, ...more }).catch(() => {})
      if (!isOwn) this.events.onOutsideAddress(url)
    })
  }

  private onTab(method: string, listener: (tab: Tab, parameters: Record<string, unknown>) => void): void {
    this.tools.on(method, (parameters, sessionId) => {
      const tab = this.tabs.find((other) => other.sessionId === sessionId)
      if (tab) listener(tab, parameters)
    })
  }

  /**
   * True for a page that isn't Orvella's, for example if another program has opened a link in this browser. False for
   * blank pages and developer tools, which may stay open.
   */
  private isForeign({ url }: TargetInfo): boolean {
    return !['', 'about:blank'].includes(url) && !url.startsWith(`${this.origin}/`) && !/^devtools:/.test(url)
  }

  private async closeForeignAndReportAddress({ targetId, url }: TargetInfo): Promise<void> {
    await this.tools.send('Target.closeTarget', { targetId }).catch(() => {})
    if (/^https?:/.test(url)) this.events.onOutsideAddress(url, true)
  }
}

/**
 * Returns the environment variables for the browser. On Linux, they make new windows dark, which would otherwise be
 * white until their page appears.
 */
function darkEnvironment(): NodeJS.ProcessEnv {
  return { ...process.env, GTK_THEME: 'Adwaita:dark' }
}
