import type { DesktopPage, DesktopWindow, Remover, WindowEvents, WindowOptions } from '../../desktop'
import { EventListeners } from '../../events'
import type { Bounds, Tab, WindowState } from '../browser/browserProcess'

/** Applies changes of a `ChromiumWindow` to the browser. */
export interface BrowserOfWindow {
  /** False if users open the pages in their own browser, where Orvella can't hide them. */
  readonly hasDisplay: boolean
  /** Call this after a window was shown, hidden or closed. */
  arrange(): void
  setState(window: ChromiumWindow, state: WindowState): void
  bringToFront(window: ChromiumWindow): void
  reload(window: ChromiumWindow): void
  pathOfFile(window: ChromiumWindow, held: number): Promise<string | null>
  onClosed(window: ChromiumWindow): void
}

/**
 * A window as the host sees it. When the user closes the browser's window, the host may keep this object as a hidden
 * window, and show it again later at the same place.
 */
export class ChromiumWindow implements DesktopWindow {
  destroyed = false
  loaded = false
  visible: boolean
  /** True if this hidden window has no page, so that no browser runs for it. */
  resting = false
  minimized = false
  maximized = false
  page: DesktopPage | null = null
  /** The window's page in the browser, if it has one now. */
  tab: Tab | null = null
  /** The last known position and size. */
  bounds: Bounds | null = null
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
    this.resting = false
    this.browser.arrange()
  }

  hide(): void {
    if (!this.visible || this.destroyed || !this.browser.hasDisplay) return
    this.visible = false
    this.browser.arrange()
  }

  rest(): void {
    if (this.visible || this.resting) return
    this.resting = true
    this.browser.arrange()
  }

  wake(): void {
    if (!this.resting || this.destroyed) return
    this.resting = false
    this.browser.arrange()
  }

  focus(): void {
    this.browser.bringToFront(this)
  }

  minimize(): void {
    this.browser.setState(this, 'minimized')
  }

  restore(): void {
    this.browser.setState(this, this.maximized ? 'maximized' : 'normal')
  }

  maximize(): void {
    if (this.options.maximizable) this.browser.setState(this, 'maximized')
  }

  unmaximize(): void {
    this.browser.setState(this, 'normal')
  }

  reload(): void {
    this.browser.reload(this)
  }

  pathOfFile(held: number): Promise<string | null> {
    return this.browser.pathOfFile(this, held)
  }

  close(): void {
    if (this.destroyed || this.listeners.fireHoldable('close')) return
    this.destroyed = true
    this.visible = false
    this.listeners.fire('closed')
    this.browser.onClosed(this)
    this.browser.arrange()
  }

  /** Call this when the window's page is gone. The window may get a new one. */
  loseTab(): void {
    this.tab = null
    this.loaded = false
  }

  noteLoaded(): void {
    this.loaded = true
    this.listeners.fire('load-finished')
  }

  noteState(state: WindowState): void {
    this.minimized = state === 'minimized'
    const maximized = state === 'maximized' || (this.minimized && this.maximized)
    if (maximized === this.maximized) return
    this.maximized = maximized
    this.listeners.fire(maximized ? 'maximize' : 'unmaximize')
  }
}
