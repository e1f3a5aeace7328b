import { isDeepStrictEqual } from 'node:util'
import type { BrowserStart } from '../browser/browserFlags'
import type { Bounds, BrowserEvents, BrowserProcess, Tab } from '../browser/browserProcess'
import type { StartPage, StartPages } from './startPages'
import type { BrowserOfWindow, ChromiumWindow } from './window'
import {
  allowedSize,
  centredBounds,
  isTitleBarOnScreen,
  movedInside,
  type LastWindow,
  type Size,
} from './windowBounds'

export interface WindowBrowserOptions {
  /** The address of the page's server, and the cookie that the server requires. */
  origin: string
  cookie: { name: string; value: string }
  startPages: StartPages
  /**
   * Starts the browser with an address. Rejects while an earlier browser still uses the profile. Null without a
   * display: then users open the page in their own browser.
   */
  start:
    | ((
        options: Pick<BrowserStart, 'address' | 'headless' | 'bounds'>,
        events: BrowserEvents,
      ) => Promise<BrowserProcess>)
    | null
  /** Opens another window in the running browser. Null for invisible windows, for which a new tab is enough. */
  openAnother: ((address: string) => void) | null
  /** True on a Mac and for headless browsers. Other browsers end when the user closes their last window. */
  runsWithoutWindows: boolean
  onOutsideAddress: BrowserEvents['onOutsideAddress']
  lastWindow: { read(): LastWindow | null; write(last: LastWindow): void }
  /** Called when windows may have been hidden or closed. */
  onUpdate(): void
  /** Called when the browser for a visible window can't be started. */
  onStartFailed(): void
}

/** The path of the page that shows a dialog in its own window. */
export const QUESTION_PAGE = '/question'

const START_TRIES = 40
const TRY_AGAIN_MS = 100
const RESTARTS_IN_A_ROW = 3
const ROW_MS = 60_000
const END_MS = 5000

/**
 * Starts, changes and ends a browser so that it matches the host's windows. While a window is visible, the browser
 * shows it. While all are hidden, a headless browser keeps their pages running. If no window needs a page, no browser
 * runs. Pages that have crashed are loaded again.
 */
export class WindowBrowser implements BrowserOfWindow {
  readonly windows: ChromiumWindow[] = []
  private browser: BrowserProcess | null = null
  private headless = false
  private updating: Promise<void> = Promise.resolve()
  /** True if `matchBrowserToWindows` has requested an update that hasn't begun yet. */
  private isUpdateWaiting = false
  private restarts: number[] = []
  /** A browser that was started before the host has created its first window. */
  private early: { browser: Promise<BrowserProcess | null>; startPage: StartPage; bounds: Bounds } | null =
    null

  constructor(private readonly options: WindowBrowserOptions) {}

  get hasDisplay(): boolean {
    return this.options.start !== null
  }

  /**
   * Starts the browser before the host creates its first window, because browsers take longer to start than the host.
   * Does nothing when Orvella is started for the first time, because the size of the screen isn't known yet.
   */
  startBrowserEarly(): void {
    const last = this.options.lastWindow.read()
    if (!last || !this.hasDisplay || this.browser) return
    const bounds = centredBounds(last.size, last.screen)
    const startPage = this.options.startPages.add()
    this.early = {
      browser: this.startBrowserWithRetries(this.options.origin + startPage.path, bounds).catch(() => null),
      startPage,
      bounds,
    }
  }

  add(window: ChromiumWindow): void {
    this.windows.push(window)
    this.matchBrowserToWindows()
  }

  remove(window: ChromiumWindow): void {
    this.windows.splice(this.windows.indexOf(window), 1)
    this.matchBrowserToWindows()
  }

  matchBrowserToWindows(): void {
    this.options.onUpdate()
    if (this.isUpdateWaiting || !this.hasDisplay) return
    this.isUpdateWaiting = true
    this.updating = this.updating
      .then(async () => {
        this.isUpdateWaiting = false
        await this.matchBrowserToWindowsNow()
      })
      .catch((error: unknown) => console.error('[Desktop] A window could not be shown or closed:', error))
  }

  async end(): Promise<void> {
    // The time limit lets the application end even if the browser doesn't answer any more.
    await Promise.race([this.waitForUpdates(), new Promise((resolve) => setTimeout(resolve, END_MS))])
    await this.endEarlyBrowserIfUnused()
    await this.endBrowser()
  }

  runWithTab(window: ChromiumWindow, task: (browser: BrowserProcess, tab: Tab) => Promise<unknown>): void {
    this.waitForUpdates()
      .then(() => (this.browser && window.tab ? task(this.browser, window.tab) : undefined))
      .catch((error: unknown) => console.warn('[Desktop] A window could not be changed:', error))
  }

  async pathOfHeldFile(window: ChromiumWindow, fileNumber: number): Promise<string | null> {
    return this.browser && window.tab ? this.browser.pathOfHeldFile(window.tab, fileNumber) : null
  }

  /** Reads the position and size that the user has given a window. Corrects a size that isn't allowed. */
  async readBoundsFromBrowser(window: ChromiumWindow): Promise<void> {
    const { browser } = this
    const { tab } = window
    if (!browser || !tab || this.headless) return
    const screen = await browser.usableScreenOf(tab)
    const { bounds, state } = await browser.boundsAndStateOf(tab)
    if (state === 'normal') {
      const size = allowedSize(window.options, bounds, screen)
      window.bounds = { ...bounds, ...size }
      window.screen = screen
      if (size.width !== bounds.width || size.height !== bounds.height) {
        await browser.setBounds(tab, size)
      }
    } else if (state === 'maximized' && !(window.bounds && isTitleBarOnScreen(window.bounds, screen))) {
      // The user has maximised the window on another screen, so it has to reappear there.
      window.bounds = centredBounds(window.bounds ?? window.options, screen)
      window.screen = screen
    }
    window.updateMinimizedAndMaximized(state)
  }

  /** Resolves when the browser matches the host's windows, after all updates that were requested so far. */
  private async waitForUpdates(): Promise<void> {
    await this.updating
    if (this.isUpdateWaiting) await this.waitForUpdates()
  }

  private async matchBrowserToWindowsNow(): Promise<void> {
    if (this.options.runsWithoutWindows && !this.windows.some((window) => window.visible))
      await this.browser?.waitForEndIfWithoutPages()
    const visible = this.windows.filter((window) => window.visible)
    const wanted = visible.length > 0 ? visible : this.windows.filter(({ isPageUnloaded }) => !isPageUnloaded)
    const headless = visible.length === 0
    if (this.browser && (wanted.length === 0 || headless !== this.headless)) await this.endBrowser()
    if (headless) await this.endEarlyBrowserIfUnused()
    this.headless = headless
    for (const window of wanted) {
      if (!window.tab) await this.openWindow(window)
    }
    if (this.browser) await this.closeOtherTabs(this.browser, wanted)
  }

  /** Closes the tabs of windows that the host has closed or hidden. */
  private async closeOtherTabs(browser: BrowserProcess, wanted: ChromiumWindow[]): Promise<void> {
    for (const tab of browser.listOpenTabs()) {
      const window = this.windowOf(tab)
      if (window && wanted.includes(window)) continue
      window?.forgetTab()
      await browser.closeTab(tab)
    }
  }

  /** Opens a start page first, because the browser can't load the real page before it has the cookie. */
  private async openWindow(window: ChromiumWindow): Promise<void> {
    const { headless } = this
    const { browser, address, open, openedAt } = await this.openStartPage(window)
    const page = withWindowId(this.options.origin + window.options.page, window.id)
    let tab: Tab
    try {
      await browser.setCookie(this.cookie())
      // A headless browser must change its user agent before it loads the real page, so its start page waits for that.
      if (!headless) open(page)
      tab = await browser.waitForNewTab(address, page)
    } catch (error) {
      // The user has closed the window before it was ready. If `matchBrowserToWindows` was called again meanwhile, it
      // opens the window again.
      if (!headless && !this.isUpdateWaiting) this.onClosedByUser(window)
      throw error
    }
    window.tab = tab
    try {
      if (headless) {
        await browser.hideHeadlessUserAgent(tab)
        open(page)
      } else {
        await this.placeWindow(browser, tab, window, openedAt)
      }
      if (window.options.openDevTools && !headless) await browser.openDevTools(tab)
    } catch (error) {
      // Errors are expected if the user has closed the window meanwhile.
      if (window.tab === tab) throw error
    }
  }

  /**
   * Opens a start page in the browser, which is started if necessary. Returns `open`, which makes the start page load
   * the real page, and `openedAt`, which says where on the screen the window was opened. `openedAt` is null if the
   * browser was already open, because it then chooses the position itself.
   */
  private async openStartPage(window: ChromiumWindow) {
    const joins = this.browser !== null
    const { early, headless } = this
    const last = this.options.lastWindow.read()
    const { width, height } = window.options
    const opensAt: Size & Partial<Bounds> =
      window.bounds ??
      early?.bounds ??
      (last ? centredBounds(window.options, last.screen) : { width, height })
    const started = await early?.browser
    const { path, open } = started ? early!.startPage : this.options.startPages.add()
    const address = this.options.origin + path
    const browser = (this.browser ??= started ?? (await this.startBrowserWithRetries(address, opensAt)))
    this.early = null
    if (joins && !headless && this.options.openAnother) this.options.openAnother(address)
    else if (joins) await browser.createTab(address)
    return { browser, address, open, openedAt: joins ? null : opensAt }
  }

  /** Moves a new window to its place. `openedAt` is where the browser has opened it, if this is known. */
  private async placeWindow(
    browser: BrowserProcess,
    tab: Tab,
    window: ChromiumWindow,
    openedAt: Partial<Bounds> | null,
  ): Promise<void> {
    let { bounds } = window
    const screen = await browser.usableScreenOf(tab)
    if (!bounds) {
      const { width, height } = window.options
      if (window.options.page !== QUESTION_PAGE)
        this.options.lastWindow.write({ screen, size: { width, height } })
      bounds = centredBounds(window.options, screen)
    } else if (!isTitleBarOnScreen(bounds, screen)) {
      bounds = centredBounds(bounds, screen)
    } else if (!isDeepStrictEqual(window.screen, screen)) {
      // A window that was moved partly off its screen stays there. On another screen, all of it must be visible.
      bounds = movedInside(bounds, screen)
    }
    if (!isDeepStrictEqual(openedAt, bounds)) await browser.setBounds(tab, bounds)
    if (window.maximized) await browser.setBounds(tab, { windowState: 'maximized' })
  }

  private cookie(): Record<string, unknown> {
    const { origin, cookie } = this.options
    const { port } = new URL(origin)
    const source = { url: `${origin}/`, sourcePort: Number(port), sourceScheme: 'NonSecure' }
    return { ...cookie, ...source, httpOnly: true, sameSite: 'Strict' }
  }

  private async startBrowserWithRetries(
    address: string,
    bounds: Partial<Bounds> & Size,
  ): Promise<BrowserProcess> {
    for (let tries = 1; ; tries += 1) {
      try {
        return await this.options.start!(
          { address, headless: this.headless, bounds },
          this.createBrowserEvents(),
        )
      } catch (error) {
        if (tries === START_TRIES) {
          if (!this.headless) this.options.onStartFailed()
          throw error
        }
        await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS))
      }
    }
  }

  private async endBrowser(): Promise<void> {
    const { browser } = this
    this.browser = null
    for (const window of this.windows) window.forgetTab()
    await browser?.end()
  }

  /** Ends the browser that `startBrowserEarly` has started, if no window uses it yet. */
  private async endEarlyBrowserIfUnused(): Promise<void> {
    const browser = await this.early?.browser
    this.early = null
    await browser?.end()
  }

  private createBrowserEvents(): BrowserEvents {
    return {
      onTabClosed: (tab) => {
        const window = this.windowOf(tab)
        if (window) this.onClosedByUser(window)
      },
      onTabCrashed: (tab) => {
        const window = this.windowOf(tab)
        console.error('[Desktop] The page of a window crashed; loading it again')
        if (window && this.mayRestart()) window.reload()
      },
      onLeavingRefused: (tab) => this.windowOf(tab)?.minimize(),
      onOutsideAddress: this.options.onOutsideAddress,
      onExit: (crashed) => {
        const open = this.windows.filter((window) => window.tab)
        this.browser = null
        for (const window of open) window.forgetTab()
        if (crashed && this.mayRestart()) return this.matchBrowserToWindows()
        open.forEach((window) => this.onClosedByUser(window))
        // The system may have quit the browser because it is shutting down. A new browser for the hidden pages would
        // disturb that, so it starts only when the host needs a page.
        this.windows.forEach((window) => window.unloadPageIfHidden())
      },
    }
  }

  private windowOf(tab: Tab): ChromiumWindow | undefined {
    return this.windows.find((window) => window.tab === tab)
  }

  private onClosedByUser(window: ChromiumWindow): void {
    window.forgetTab()
    window.close()
    // If a listener has prevented the closing, the host still has this window, so the window opens again unless it is
    // hidden.
    if (!window.destroyed) this.matchBrowserToWindows()
  }

  /** False if the browser or a page has crashed more than three times within a minute. */
  private mayRestart(): boolean {
    const now = Date.now()
    this.restarts = [...this.restarts.filter((time) => time > now - ROW_MS), now]
    return this.restarts.length <= RESTARTS_IN_A_ROW
  }
}

/** Adds the window's id to the address of its page, so that the server knows which window sends a request. */
function withWindowId(address: string, id: number): string {
  const url = new URL(address)
  url.searchParams.set('window', String(id))
  return url.href
}
