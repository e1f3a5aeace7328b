import type { DesktopPage, DesktopWindow, Remover, WindowEvents, WindowOptions } from '../../desktop'
import { EventListeners } from '../../events'
import type { Bounds, BrowserProcess, Tab, WindowState } from '../browser/browserProcess'

/** What a window needs from the browser that shows it. */
export interface BrowserOfWindow {
  /** False if users open the pages in their own browser, where Orvella can't hide them. */
  readonly hasDisplay: boolean
  /** Makes the browser show the current windows. Call this after a window was shown or hidden. */
  matchBrowserToWindows(): void
  /**
   * Waits until the browser shows all current windows, and then runs a task with the window's tab. Does nothing if the
   * window has no tab.
   */
  runWithTab(window: ChromiumWindow, task: (browser: BrowserProcess, tab: Tab) => Promise<unknown>): void
  pathOfHeldFile(window: ChromiumWindow, fileNumber: number): Promise<string | null>
  remove(window: ChromiumWindow): void
}

/**
 * A window as the host sees it. When the user closes the browser's window, the host may keep this object as a hidden
 * window, and show it again later at the same place.
 */
export class ChromiumWindow implements DesktopWindow {
  destroyed = false
  loaded = false
  visible: boolean
  /** True while the page of this hidden window is unloaded to free memory. */
  isPageUnloaded = false
  minimized = false
  maximized = false
  /** Sends messages to the page in this window. Null while the page isn't connected. */
  page: DesktopPage | null = null
  /** The browser's tab that shows this window. Null if the browser has none for it now. */
  tab: Tab | null = null
  /** The last known position and size. */
  bounds: Bounds | null = null
  /** The part of the screen that windows could use when `bounds` were read. */
  screen: Bounds | null = null
  private readonly listeners = new EventListeners<WindowEvents>()

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly browser: BrowserOfWindow,
  ) {
    this.visible = options.show || !browser.hasDisplay
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
    return this.listeners.on(event, listener)
  }

  show(): void {
    if (this.visible || this.destroyed) return
    this.visible = true
    this.isPageUnloaded = false
    this.browser.matchBrowserToWindows()
  }

  /**
   * Closes the browser's window. If no other window is visible, a headless browser loads the page again. Does nothing
   * on a computer without a display.
   */
  hide(): void {
    if (!this.visible || this.destroyed || !this.browser.hasDisplay) return
    this.visible = false
    this.browser.matchBrowserToWindows()
  }

  unloadPageIfHidden(): void {
    if (this.visible || this.isPageUnloaded) return
    this.isPageUnloaded = true
    this.browser.matchBrowserToWindows()
  }

  loadPageIfUnloaded(): void {
    if (!this.isPageUnloaded || this.destroyed) return
    this.isPageUnloaded = false
    this.browser.matchBrowserToWindows()
  }

  focus(): void {
    this.browser.runWithTab(this, async (browser, tab) => {
      const { state } = await browser.boundsAndStateOf(tab)
      if (state === 'minimized') await browser.setBounds(tab, { windowState: 'normal' })
      await browser.command(tab, 'Page.bringToFront')
    })
  }

  minimize(): void {
    this.setState('minimized')
  }

  restore(): void {
    this.setState(this.maximized ? 'maximized' : 'normal')
  }

  maximize(): void {
    if (this.options.maximizable) this.setState('maximized')
  }

  unmaximize(): void {
    this.setState('normal')
  }

  toggleFullScreen(): void {
    this.browser.runWithTab(this, async (browser, tab) => {
      const { state } = await browser.boundsAndStateOf(tab)
      await browser.setBounds(tab, { windowState: state === 'fullscreen' ? 'normal' : 'fullscreen' })
    })
  }

  reload(): void {
    this.browser.runWithTab(this, (browser, tab) => browser.reload(tab))
  }

  /** Reloads the page unless it still has work to finish. */
  reloadUnlessBusy(): void {
    this.browser.runWithTab(this, (browser, tab) => browser.reloadUnlessBusy(tab))
  }

  openDevTools(): void {
    this.browser.runWithTab(this, (browser, tab) => browser.openDevTools(tab))
  }

  /** Runs an editing command such as "paste", which scripts in a page may not run. */
  runEditCommand(command: string): void {
    this.browser.runWithTab(this, (browser, tab) =>
      browser.command(tab, 'Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }),
    )
  }

  pathOfHeldFile(fileNumber: number): Promise<string | null> {
    return this.browser.pathOfHeldFile(this, fileNumber)
  }

  close(): void {
    if (this.destroyed || this.listeners.fireAndCheckIfPrevented('close')) return
    this.destroyed = true
    this.visible = false
    this.listeners.fire('closed')
    this.browser.remove(this)
  }

  /** Closes the window as if the user did it: if its page still has work to finish, the window is minimised instead. */
  closeOrMinimizeIfBusy(): void {
    if (!this.tab) return this.close()
    this.browser.runWithTab(this, (browser, tab) => browser.command(tab, 'Page.close'))
  }

  /** Call this when the window's tab was closed or has crashed. The window may get a new tab later. */
  forgetTab(): void {
    this.tab = null
    this.loaded = false
  }

  markPageAsLoaded(): void {
    this.loaded = true
    this.markPageAsHidden()
    this.listeners.fire('load-finished')
  }

  updateMinimizedAndMaximized(state: WindowState): void {
    this.minimized = state === 'minimized'
    const maximized = state === 'maximized' || (this.minimized && this.maximized)
    if (maximized === this.maximized) return
    this.maximized = maximized
    this.listeners.fire(maximized ? 'maximize' : 'unmaximize')
  }

  /**
   * Minimises the headless browser's window, which makes `document.hidden` true. Without this, the page would remove
   * its messages after some seconds, before the user has seen them. Each new page counts as visible, even in a window
   * that is minimised already.
   */
  private markPageAsHidden(): void {
    if (this.visible) return
    this.browser.runWithTab(this, async (browser, tab) => {
      if (this.visible) return
      await browser.setBounds(tab, { windowState: 'normal' })
      await browser.setBounds(tab, { windowState: 'minimized' })
    })
  }

  private setState(state: WindowState): void {
    this.browser.runWithTab(this, async (browser, tab) => {
      const now = await browser.boundsAndStateOf(tab)
      // Browsers can't change a window directly from one special state to another, such as from minimised to maximised.
      if (now.state !== 'normal' && state !== 'normal' && now.state !== state) {
        await browser.setBounds(tab, { windowState: 'normal' })
      }
      await browser.setBounds(tab, { windowState: state })
      this.updateMinimizedAndMaximized(state)
    })
  }
}
