import type { DesktopPage, DesktopWindow, Remover, WindowEvents, WindowOptions } from '../desktop'
import { EventListeners } from '../events'
import type { Bounds, Tab, WindowState } from './browserProcess'

/** Applies changes of a `ChromiumWindow` to the browser. */
export interface WindowStage {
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
    private readonly stage: WindowStage,
  ) {
    this.visible = options.show || !stage.hasDisplay
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
    return this.listeners.on(event, listener)
  }

  show(): void {
    if (this.visible || this.destroyed) return
    this.visible = true
    this.resting = false
    this.stage.arrange()
  }

  hide(): void {
    if (!this.visible || this.destroyed || !this.stage.hasDisplay) return
    this.visible = false
    this.stage.arrange()
  }

  rest(): void {
    if (this.visible || this.resting) return
    this.resting = true
    this.stage.arrange()
  }

  wake(): void {
    if (!this.resting || this.destroyed) return
    this.resting = false
    this.stage.arrange()
  }

  focus(): void {
    this.stage.bringToFront(this)
  }

  minimize(): void {
    this.stage.setState(this, 'minimized')
  }

  restore(): void {
    this.stage.setState(this, this.maximized ? 'maximized' : 'normal')
  }

  maximize(): void {
    if (this.options.maximizable) this.stage.setState(this, 'maximized')
  }

  unmaximize(): void {
    this.stage.setState(this, 'normal')
  }

  reload(): void {
    this.stage.reload(this)
  }

  pathOfFile(held: number): Promise<string | null> {
    return this.stage.pathOfFile(this, held)
  }

  close(): void {
    if (this.destroyed || this.listeners.fireHoldable('close')) return
    this.destroyed = true
    this.visible = false
    this.listeners.fire('closed')
    this.stage.onClosed(this)
    this.stage.arrange()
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
