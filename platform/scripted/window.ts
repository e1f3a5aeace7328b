/*
 * Imitates a window and its page in memory, so that tests can drive both without a screen. State
 * is kept in plain fields, and events fire synchronously within the call that causes them. A page
 * lives from `finishLoading` until a reload, an unload or the closing of its window, and refuses
 * messages afterwards.
 */
import type { DesktopPage, DesktopWindow, Remover, WindowEvents, WindowOptions } from '../desktop'
import { EventListeners } from '../events'

/** A page for tests, which stores all messages that it gets. */
export class ScriptedPage implements DesktopPage {
  destroyed = false
  readonly sent: (string | Uint8Array)[] = []

  constructor(readonly window: ScriptedWindow) {}

  send(frame: string | Uint8Array): void {
    if (this.destroyed) throw new Error('This page is gone')
    this.sent.push(frame)
  }
}

export class ScriptedWindow implements DesktopWindow {
  destroyed = false
  loaded = false
  visible: boolean
  focused = false
  minimized = false
  maximized = false
  page: ScriptedPage | null = null
  private readonly listeners = new EventListeners<WindowEvents>()

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly onClosed: (window: ScriptedWindow) => void,
  ) {
    this.visible = options.show
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
    return this.listeners.on(event, listener)
  }

  /** Simulates the first load or a reload of the page. */
  finishLoading(): ScriptedPage {
    // The old page is marked as destroyed first, so code that still holds it after a reload gets
    // an error from `send`.
    this.dropPage()
    this.page = new ScriptedPage(this)
    this.loaded = true
    // Fires after `page` is set, because listeners may use the new page.
    this.listeners.fire('load-finished')
    return this.page
  }

  show(): void {
    this.visible = true
  }

  hide(): void {
    this.visible = false
  }

  unloadPageIfHidden(): void {
    if (this.visible) return
    this.loaded = false
    this.dropPage()
  }

  loadPageIfUnloaded(): void {
    if (!this.page) this.finishLoading()
  }

  focus(): void {
    this.focused = true
  }

  minimize(): void {
    this.minimized = true
  }

  restore(): void {
    this.minimized = false
  }

  maximize(): void {
    // Fires only on a change, so maximizing twice gives one event.
    if (this.maximized) return
    this.maximized = true
    this.listeners.fire('maximize')
  }

  unmaximize(): void {
    if (!this.maximized) return
    this.maximized = false
    this.listeners.fire('unmaximize')
  }

  reload(): void {
    this.finishLoading()
  }

  pathOfHeldFile(): Promise<string | null> {
    return Promise.resolve(null)
  }

  close(): void {
    // A listener can prevent closing, and then nothing changes. Closing again does nothing.
    if (this.destroyed || this.listeners.fireAndCheckIfPrevented('close')) return
    this.destroyed = true
    this.visible = false
    this.dropPage()
    this.listeners.fire('closed')
    // Comes last: the desktop may fire `window-all-closed` here, which has to follow this window's
    // own `closed`.
    this.onClosed(this)
  }

  private dropPage(): void {
    if (!this.page) return
    this.page.destroyed = true
    this.page = null
  }
}
