import type { DesktopPage, DesktopWindow } from '../../platform/desktop'
import type { HostWindows } from '../window/hostWindows'

const AFTER_CLOSING_MS = 60 * 60_000
const AFTER_USE_MS = 5 * 60_000
const LOOK_AGAIN_MS = 60_000
/**
 * How often the page of a closed window is loaded for some minutes. The page then renews the user's sign-in, and gets
 * the changes that other devices have made.
 */
const LOAD_EVERY_MS = 3 * 60 * 60_000

interface Context {
  windows: Pick<HostWindows, 'mainWindow'>
  isSignedIn(): boolean
  /** Whether the page is doing something that would be lost if it were unloaded. */
  isBusy(page: DesktopPage): boolean
}

/**
 * Unloads the page of the main window an hour after the user has closed the window, because a hidden browser needs ten
 * times as much memory as the host. The page is loaded again when the host needs it.
 */
export class PageUnloader {
  private timer: NodeJS.Timeout | undefined
  private unloadsAt = 0

  constructor(private readonly context: Context) {}

  /** Unloads the page of the main window after an hour, if the window is still hidden then. */
  unloadAfterAnHour(): void {
    this.unloadAfter(AFTER_CLOSING_MS)
  }

  /** Loads the page if it was unloaded, and keeps it for some minutes. Call this before each use of the page. */
  loadIfUnloaded(window: DesktopWindow): void {
    if (window.visible) return
    window.loadPageIfUnloaded()
    this.unloadAfter(AFTER_USE_MS)
  }

  private unloadAfter(delayMs: number): void {
    this.unloadsAt = Math.max(this.unloadsAt, Date.now() + delayMs)
    this.schedule(this.unloadsAt - Date.now(), () => this.unloadWhenHiddenAndIdle())
  }

  private unloadWhenHiddenAndIdle(): void {
    const window = this.context.windows.mainWindow
    if (!window || window.visible) return
    if (window.page && this.context.isBusy(window.page))
      return this.schedule(LOOK_AGAIN_MS, () => this.unloadWhenHiddenAndIdle())
    window.unloadPageIfHidden()
    this.schedule(LOAD_EVERY_MS, () => this.loadBrieflyIfSignedIn())
  }

  private loadBrieflyIfSignedIn(): void {
    const window = this.context.windows.mainWindow
    if (!window || window.visible) return
    if (this.context.isSignedIn()) this.loadIfUnloaded(window)
    else this.schedule(LOAD_EVERY_MS, () => this.loadBrieflyIfSignedIn())
  }

  private schedule(delayMs: number, task: () => void): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(task, delayMs).unref()
  }
}
