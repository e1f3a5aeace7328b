import type { BrowserProcess } from '../browser/browserProcess'
import type { Bounds, BrowserEvents, Tab, WindowState } from '../browser/browserProcess'
import type { BrowserStart } from '../browser/browserFlags'
import type { StartPage, StartPages } from './startPages'
import type { ChromiumWindow, BrowserOfWindow } from './window'

export interface WindowBrowserOptions {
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
  onOutsideAddress: BrowserEvents['onOutsideAddress']
  /** Reads the sizes that were saved at an earlier start, and saves new ones. */
  memory: { read(): Memory | null; write(memory: Memory): void }
  /** Called when windows may have been hidden or closed. */
  onArrange(): void
  /** Called when the browser for a visible window can't be started. */
  onStartFailed(): void
}

export interface Memory {
  /** The part of the screen that windows can use, which excludes taskbars. */
  screen: Bounds
  /** The size of the last window that was opened. */
  size: Size
}

/** The page for a dialog in its own window. */
export const QUESTION_PAGE = '/question'

const START_TRIES = 40
const TRY_AGAIN_MS = 100
const RESTARTS_IN_A_ROW = 3
const END_MS = 5000
const ROW_MS = 60_000

/**
 * Starts, changes and ends the browser so that it matches the host's windows. While a window is visible, the browser
 * shows it. While all are hidden, a headless browser keeps their pages running. Without windows, or while all of them
 * rest, no browser runs.
 */
export class WindowBrowser implements BrowserOfWindow {
  readonly windows: ChromiumWindow[] = []
  private browser: BrowserProcess | null = null
  private headless = false
  private arranging: Promise<void> = Promise.resolve()
  private asked = false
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
   */
  startAhead(): void {
    const last = this.options.memory.read()
    if (!last || !this.hasDisplay || this.browser) return
    const bounds = centred(last.size, last.screen)
    const startPage = this.options.startPages.add()
    this.early = {
      browser: this.start(this.options.origin + startPage.path, bounds).catch(() => null),
      startPage,
      bounds,
    }
  }

  add(window: ChromiumWindow): void {
    this.windows.push(window)
    this.arrange()
  }

  arrange(): void {
    this.options.onArrange()
    if (this.asked || !this.hasDisplay) return
    this.asked = true
    this.arranging = this.arranging
      .then(async () => {
        this.asked = false
        await this.settle()
      })
      .catch((error: unknown) => console.error('[Desktop] A window could not be arranged:', error))
  }

  /** Resolves when the browser has applied all changes so far. */
  async arranged(): Promise<void> {
    await this.arranging
    if (this.asked) await this.arranged()
  }

  async end(): Promise<void> {
    // The time limit lets the application end even if the browser doesn't answer any more.
    await Promise.race([this.arranged(), new Promise((resolve) => setTimeout(resolve, END_MS))])
    await this.endEarly()
    await this.endBrowser()
  }

  setState(window: ChromiumWindow, state: WindowState): void {
    this.withTab(window, async (browser, tab) => {
      const now = await browser.bounds(tab)
      // Browsers can't change a window directly from one special state to another, such as from minimised to maximised.
      if (now.state !== 'normal' && state !== 'normal' && now.state !== state) {
        await browser.setBounds(tab, { windowState: 'normal' })
      }
      await browser.setBounds(tab, { windowState: state })
      window.noteState(state)
    })
  }

  bringToFront(window: ChromiumWindow): void {
    this.withTab(window, async (browser, tab) => {
      const { state } = await browser.bounds(tab)
      if (state === 'minimized') await browser.setBounds(tab, { windowState: 'normal' })
      await browser.command(tab, 'Page.bringToFront')
    })
  }

  reload(window: ChromiumWindow): void {
    this.withTab(window, (browser, tab) => browser.reload(tab))
  }

  /** Reloads the page as if the user did it: if the page still has work to finish, it isn't reloaded. */
  askToReload(window: ChromiumWindow): void {
    this.withTab(window, (browser, tab) => browser.askToReload(tab))
  }

  /** Closes the window as if the user did it. If its page still has work to finish, the window is minimised instead. */
  askToClose(window: ChromiumWindow): void {
    if (!this.browser || !window.tab) return window.close()
    this.withTab(window, (browser, tab) => browser.command(tab, 'Page.close'))
  }

  async pathOfFile(window: ChromiumWindow, held: number): Promise<string | null> {
    return this.browser && window.tab ? this.browser.pathOfFile(window.tab, held) : null
  }

  toggleFullScreen(window: ChromiumWindow): void {
    this.withTab(window, async (browser, tab) => {
      const { state } = await browser.bounds(tab)
      await browser.setBounds(tab, { windowState: state === 'fullscreen' ? 'normal' : 'fullscreen' })
    })
  }

  openDevTools(window: ChromiumWindow): void {
    this.withTab(window, (browser, tab) => browser.openDevTools(tab))
  }

  /** Runs an editing command such as "paste", which scripts in a page may not run. */
  edit(window: ChromiumWindow, command: string): void {
    this.withTab(window, (browser, tab) =>
      browser.command(tab, 'Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }),
    )
  }

  onClosed(window: ChromiumWindow): void {
    this.windows.splice(this.windows.indexOf(window), 1)
  }

  /** Notes the position and size that the user has given a window. A size that isn't allowed is corrected. */
  async noteBounds(window: ChromiumWindow): Promise<void> {
    const { browser } = this
    if (!browser || !window.tab || this.headless) return
    const { bounds, state } = await browser.bounds(window.tab)
    if (state === 'normal') {
      const size = allowedSize(window.options, bounds)
      window.bounds = { ...bounds, ...size }
      if (size.width !== bounds.width || size.height !== bounds.height) {
        await browser.setBounds(window.tab, size)
      }
    }
    window.noteState(state)
  }

  private withTab(
    window: ChromiumWindow,
    task: (browser: BrowserProcess, tab: Tab) => Promise<unknown>,
  ): void {
    this.arranged()
      .then(() => (this.browser && window.tab ? task(this.browser, window.tab) : undefined))
      .catch((error: unknown) => console.warn('[Desktop] A window could not be changed:', error))
  }

  private async settle(): Promise<void> {
    const visible = this.windows.filter((window) => window.visible)
    const wanted = visible.length > 0 ? visible : this.windows.filter(({ resting }) => !resting)
    const headless = visible.length === 0
    if (this.browser && (wanted.length === 0 || headless !== this.headless)) await this.endBrowser()
    if (headless) await this.endEarly()
    this.headless = headless
    for (const window of wanted) {
      if (!window.tab) await this.open(window)
    }
    if (this.browser) await this.closeLeftovers(this.browser, wanted)
  }

  /** Closes the tabs of windows that the host has closed or hidden. */
  private async closeLeftovers(browser: BrowserProcess, wanted: ChromiumWindow[]): Promise<void> {
    for (const tab of browser.openTabs()) {
      const window = this.windows.find((other) => other.tab === tab)
      if (window && wanted.includes(window)) continue
      window?.loseTab()
      await browser.closeTab(tab)
    }
  }

  /** Opens a start page first, because the browser can't load the real page before it has the cookie. */
  private async open(window: ChromiumWindow): Promise<void> {
    const joins = this.browser !== null
    const { early, headless } = this
    const last = this.options.memory.read()
    const standsAt = window.bounds ?? early?.bounds ?? boundsOf(window.options, last?.screen)
    const started = await early?.browser
    const { path, open } = started ? early!.startPage : this.options.startPages.add()
    const address = this.options.origin + path
    const browser = (this.browser ??= started ?? (await this.start(address, standsAt)))
    this.early = null
    if (joins && !headless && this.options.openAnother) this.options.openAnother(address)
    else if (joins) await browser.createTab(address)

    await browser.setCookie(this.cookie())
    const page = withWindow(this.options.origin + window.options.page, window.id)
    // A headless browser must change its user agent before it loads the real page, so its start page waits for that.
    if (!headless) open(page)
    const tab = await browser.newTabAt(address, page)
    window.tab = tab
    try {
      if (headless) {
        await browser.hideThatItIsHeadless(tab)
        open(page)
        // Pages do less while `document.hidden` is true.
        await browser.setBounds(tab, { windowState: 'minimized' }).catch(() => {})
      } else {
        await this.place(browser, tab, window, joins ? null : standsAt)
      }
      if (window.options.openDevTools && !headless) await browser.openDevTools(tab)
    } catch (error) {
      // If the user has closed the window meanwhile, the error doesn't matter.
      if (window.tab === tab) throw error
    }
  }

  private async place(
    browser: BrowserProcess,
    tab: Tab,
    window: ChromiumWindow,
    standsAt: Partial<Bounds> | null,
  ): Promise<void> {
    let { bounds } = window
    if (!bounds) {
      // The sizes of the screen and the window are saved, so that the next start can centre its window at once.
      const { width, height } = window.options
      const screen = await browser.screenOf(tab)
      if (window.options.page !== QUESTION_PAGE)
        this.options.memory.write({ screen, size: { width, height } })
      bounds = centred(window.options, screen)
    }
    const isThere = standsAt?.left === bounds.left && standsAt.width === bounds.width
    if (!isThere) await browser.setBounds(tab, bounds)
    if (window.maximized) await browser.setBounds(tab, { windowState: 'maximized' })
  }

  private async endEarly(): Promise<void> {
    const browser = await this.early?.browser
    this.early = null
    await browser?.end()
  }

  private cookie(): Record<string, unknown> {
    const { origin, cookie } = this.options
    const { port } = new URL(origin)
    const source = { url: `${origin}/`, sourcePort: Number(port), sourceScheme: 'NonSecure' }
    return { ...cookie, ...source, httpOnly: true, sameSite: 'Strict' }
  }

  private async start(address: string, bounds: Partial<Bounds> & Size): Promise<BrowserProcess> {
    for (let tries = 1; ; tries += 1) {
      try {
        return await this.options.start!({ address, headless: this.headless, bounds }, this.events())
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
    for (const window of this.windows) window.loseTab()
    await browser?.end()
  }

  private events(): BrowserEvents {
    const windowOf = (tab: Tab) => this.windows.find((window) => window.tab === tab)
    return {
      onTabClosed: (tab) => {
        const window = windowOf(tab)
        if (window) this.closedByUser(window)
      },
      onTabCrashed: (tab) => {
        const window = windowOf(tab)
        console.error('[Desktop] The page of a window crashed; loading it again')
        if (window && this.mayRestart()) this.reload(window)
      },
      onLeavingRefused: (tab) => windowOf(tab)?.minimize(),
      onOutsideAddress: this.options.onOutsideAddress,
      onExit: (crashed) => {
        const open = this.windows.filter((window) => window.tab)
        this.browser = null
        for (const window of open) window.loseTab()
        if (crashed && this.mayRestart()) this.arrange()
        else open.forEach((window) => this.closedByUser(window))
      },
    }
  }

  private closedByUser(window: ChromiumWindow): void {
    window.loseTab()
    window.close()
    // If a listener has prevented the closing, the host still has this window. It opens again unless it is hidden.
    if (!window.destroyed) this.arrange()
  }

  /** False if the browser or a page has crashed more than three times within a minute. */
  private mayRestart(): boolean {
    const now = Date.now()
    this.restarts = [...this.restarts.filter((time) => time > now - ROW_MS), now]
    return this.restarts.length <= RESTARTS_IN_A_ROW
  }
}

interface Size {
  width: number
  height: number
}

export function allowedSize(
  options: { width: number; height: number; minWidth?: number; minHeight?: number; resizable: boolean },
  { width, height }: Size,
): Size {
  if (!options.resizable) return { width: options.width, height: options.height }
  return {
    width: Math.max(width, options.minWidth ?? 0),
    height: Math.max(height, options.minHeight ?? 0),
  }
}

const boundsOf = ({ width, height }: Size, screen: Bounds | undefined): Size & Partial<Bounds> =>
  screen ? centred({ width, height }, screen) : { width, height }

/** Centres a window on the screen. A window that is too large gets the size of the screen. */
export function centred({ width, height }: Size, screen: Bounds): Bounds {
  const size = { width: Math.min(width, screen.width), height: Math.min(height, screen.height) }
  return {
    left: screen.left + Math.round((screen.width - size.width) / 2),
    top: screen.top + Math.round((screen.height - size.height) / 2),
    ...size,
  }
}

function withWindow(address: string, id: number): string {
  const url = new URL(address)
  url.searchParams.set('window', String(id))
  return url.href
}
