import type { BrowserProcess } from './browserProcess'
import type { Bounds, BrowserEvents, Tab, WindowState } from './browserProcess'
import type { BrowserStart } from './browserFlags'
import type { Door, Entrance } from './entrance'
import type { ChromiumWindow, WindowStage } from './window'

export interface StageOptions {
  origin: string
  cookie: { name: string; value: string }
  entrance: Entrance
  /**
   * Starts the browser on an address; rejects while an earlier one still holds the profile. Null without a
   * display: then people open the windows' pages in a browser of their own.
   */
  start:
    | ((
        options: Pick<BrowserStart, 'address' | 'headless' | 'bounds'>,
        events: BrowserEvents,
      ) => Promise<BrowserProcess>)
    | null
  /** Opens another window in the browser that runs. Null where nobody looks: there a page is enough. */
  openAnother: ((address: string) => void) | null
  onOutsideAddress: BrowserEvents['onOutsideAddress']
  /** What the last start has learnt. */
  memory: { read(): Memory | null; write(memory: Memory): void }
  /** Windows may have gone out of sight. */
  onArrange(): void
  /** The browser doesn't start, though a window is to be seen. */
  onUnseen(): void
}

export interface Memory {
  /** The room that the system leaves for windows. */
  screen: Bounds
  /** Of the window that was opened last. */
  size: Size
}

/** The page of a dialog that has no other window to lie over. */
export const QUESTION_PAGE = '/question'

const START_TRIES = 40
const TRY_AGAIN_MS = 100
const RESTARTS_IN_A_ROW = 3
const END_MS = 5000
const ROW_MS = 60_000

/**
 * Keeps the browser and its windows as the host wants them. While a window is visible the browser shows it;
 * while all are hidden one without windows keeps their pages, which go on answering; without any window no
 * browser runs.
 */
export class ChromiumStage implements WindowStage {
  readonly windows: ChromiumWindow[] = []
  private browser: BrowserProcess | null = null
  private headless = false
  private arranging: Promise<void> = Promise.resolve()
  private asked = false
  private restarts: number[] = []
  /** A browser that waits for its first window. */
  private early: { browser: Promise<BrowserProcess | null>; door: Door; bounds: Bounds } | null = null

  constructor(private readonly options: StageOptions) {}

  get hasDisplay(): boolean {
    return this.options.start !== null
  }

  /** A browser takes longer to start than the host: it may begin before anybody asks for a window. */
  startAhead(): void {
    const last = this.options.memory.read()
    if (!last || !this.hasDisplay || this.browser) return
    const bounds = centred(last.size, last.screen)
    const door = this.options.entrance.add()
    this.early = {
      browser: this.start(this.options.origin + door.path, bounds).catch(() => null),
      door,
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

  /** Settles when the screen shows what the host asked for so far. */
  async arranged(): Promise<void> {
    await this.arranging
    if (this.asked) await this.arranged()
  }

  async end(): Promise<void> {
    // A browser that answers nothing any more must not keep the application from ending.
    await Promise.race([this.arranged(), new Promise((resolve) => setTimeout(resolve, END_MS))])
    await this.endEarly()
    await this.endBrowser()
  }

  setState(window: ChromiumWindow, state: WindowState): void {
    this.withTab(window, async (browser, tab) => {
      const now = await browser.bounds(tab)
      // A browser takes a window from one special state to another only by way of the normal one.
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

  /** As its user does it: a page with work under way stays. */
  askToReload(window: ChromiumWindow): void {
    this.withTab(window, (browser, tab) => browser.askToReload(tab))
  }

  /** As its user does it: a page with work under way stays, out of the way. */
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

  /** Commands of an editor, such as "paste", which a page can't give itself. */
  edit(window: ChromiumWindow, command: string): void {
    this.withTab(window, (browser, tab) =>
      browser.command(tab, 'Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }),
    )
  }

  onClosed(window: ChromiumWindow): void {
    this.windows.splice(this.windows.indexOf(window), 1)
  }

  /** Learns where the user has put a window, and holds it to its smallest size. */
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
      .catch((error: unknown) => console.warn('[Desktop] A window did not follow:', error))
  }

  private async settle(): Promise<void> {
    const visible = this.windows.filter((window) => window.visible)
    const wanted = visible.length > 0 ? visible : this.windows
    const headless = visible.length === 0
    if (this.browser && (wanted.length === 0 || headless !== this.headless)) await this.endBrowser()
    if (headless) await this.endEarly()
    this.headless = headless
    for (const window of wanted) {
      if (!window.tab) await this.open(window)
    }
    if (this.browser) await this.closeLeftovers(this.browser, wanted)
  }

  /** Tabs of windows that the host has closed or hidden, while others are still open. */
  private async closeLeftovers(browser: BrowserProcess, wanted: ChromiumWindow[]): Promise<void> {
    for (const tab of browser.openTabs()) {
      const window = this.windows.find((other) => other.tab === tab)
      if (window && wanted.includes(window)) continue
      window?.loseTab()
      await browser.closeTab(tab)
    }
  }

  /** By way of the entrance: the page itself is only for who has the cookie. */
  private async open(window: ChromiumWindow): Promise<void> {
    const joins = this.browser !== null
    const { early, headless } = this
    const last = this.options.memory.read()
    const standsAt = window.bounds ?? early?.bounds ?? boundsOf(window.options, last?.screen)
    const started = await early?.browser
    const { path, open } = started ? early!.door : this.options.entrance.add()
    const address = this.options.origin + path
    const browser = (this.browser ??= started ?? (await this.start(address, standsAt)))
    this.early = null
    if (joins && !headless && this.options.openAnother) this.options.openAnother(address)
    else if (joins) await browser.createTab(address)

    await browser.setCookie(this.cookie())
    const page = withWindow(this.options.origin + window.options.page, window.id)
    // Without windows, the browser first has to learn what it calls itself.
    if (!headless) open(page)
    const tab = await browser.newTabAt(address, page)
    window.tab = tab
    try {
      if (headless) {
        await browser.hideThatItIsHeadless(tab)
        open(page)
      } else {
        await this.place(browser, tab, window, joins ? null : standsAt)
      }
      if (window.options.openDevTools && !headless) await browser.openDevTools(tab)
    } catch (error) {
      // Its user may have closed it before it was there.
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
      // The next start knows where the middle is before its window appears.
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
          if (!this.headless) this.options.onUnseen()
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
    // Whoever held the closing without hiding the window wants it to stay.
    if (!window.destroyed) this.arrange()
  }

  /** A browser that can't stay up must not be started for ever. */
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

/** A window larger than the screen takes all of it. */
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
