import { join } from 'node:path'
import type { DesktopWindow, WindowOptions } from '../../desktop'
import { profilesFolder } from '../browser/snapStore'
import { prepareWindowBrowser, type BrowserSetup } from './prepareWindowBrowser'
import { ChromiumWindow } from './window'
import { QUESTION_PAGE, type WindowBrowser } from './windowBrowser'

/** All windows, and the two browsers that show them. */
export class ChromiumWindows {
  private readonly open: ChromiumWindow[] = []
  private lastId = 0
  private mainBrowser: WindowBrowser | null = null
  /**
   * A second browser, which shows dialogs while all windows are hidden. So the hidden pages can keep running in
   * `mainBrowser`.
   */
  private questionBrowser: WindowBrowser | null = null

  /** `onLastClosed` is called when no window is left. */
  constructor(private readonly onLastClosed: () => void) {}

  /** Call this before `create`. `onStartFailed` is called if the main browser can't be started to show a window. */
  createBrowsers(setup: BrowserSetup, devToolsPort: number | undefined, onStartFailed: () => void): void {
    const profiles = profilesFolder(setup.program, setup.userData)
    const main = { profile: join(profiles, 'window'), devToolsPort }
    const forQuestions = {
      profile: join(profiles, 'questions'),
      devToolsPort: devToolsPort === undefined ? undefined : 0,
    }
    this.mainBrowser = prepareWindowBrowser(setup, main, onStartFailed)
    const questions = prepareWindowBrowser(setup, forQuestions, () =>
      [...questions.windows].forEach((window) => window.close()),
    )
    this.questionBrowser = questions
  }

  /** Starts the browser for the first window before the host creates this window. */
  startBrowserEarly(): void {
    this.mainBrowser?.startBrowserEarly()
  }

  async endBrowsers(): Promise<void> {
    await Promise.all([this.mainBrowser?.end(), this.questionBrowser?.end()])
  }

  create(options: WindowOptions): ChromiumWindow {
    const window = this.createIn(this.mainBrowser!, options)
    this.open.push(window)
    window.on('closed', () => {
      this.open.splice(this.open.indexOf(window), 1)
      if (this.open.length === 0) this.onLastClosed()
    })
    return window
  }

  /** Creates a small window that only shows a dialog. `allExceptQuestionWindows` doesn't return it. */
  createForQuestion(title: string, size: { width: number; height: number }): ChromiumWindow {
    const look = { resizable: false, maximizable: false, show: true, backgroundColor: '#1a1f28' }
    return this.createIn(this.questionBrowser!, { page: QUESTION_PAGE, title, ...size, ...look })
  }

  allExceptQuestionWindows(): ChromiumWindow[] {
    return [...this.open]
  }

  /** Returns `preferred` if it is visible, otherwise another visible window. */
  findVisible(preferred?: DesktopWindow | null): ChromiumWindow | undefined {
    return (
      [preferred as ChromiumWindow | null | undefined, ...this.open].find((window) => window?.visible) ??
      undefined
    )
  }

  /** Returns the window with this id, or the newest window if the id is null. */
  findByIdOrNewestIfNull(id: string | null): ChromiumWindow | null {
    if (id === null) return this.open.at(-1) ?? null
    const all = [this.mainBrowser, this.questionBrowser].flatMap((browser) => browser?.windows ?? [])
    return all.find((window) => String(window.id) === id) ?? null
  }

  /** Updates `window.bounds` after the user may have moved the window, so that it reappears there after `hide`. */
  readBoundsFromBrowser(window: ChromiumWindow): void {
    const browser = this.questionBrowser?.windows.includes(window) ? this.questionBrowser : this.mainBrowser
    browser?.readBoundsFromBrowser(window).catch(() => {})
  }

  private createIn(browser: WindowBrowser, options: WindowOptions): ChromiumWindow {
    const window = new ChromiumWindow((this.lastId += 1), options, browser)
    browser.add(window)
    return window
  }
}
