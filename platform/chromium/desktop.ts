import { randomBytes } from 'node:crypto'
import { mkdirSync, statSync } from 'node:fs'
import { homedir, release, tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type {
  AboutPanel,
  BuildKind,
  Desktop,
  DesktopEvents,
  DesktopPaths,
  DesktopTray,
  DesktopWindow,
  LoginItemSettings,
  MenuItem,
  MessageBoxOptions,
  OpenDialogOptions,
  PageHandlers,
  PlatformName,
  Remover,
  SaveDialogOptions,
  WindowOptions,
} from '../desktop'
import { EventListeners } from '../events'
import { stableNodePath } from '../nodeProgram'
import { isNewerVersion } from '../updater/feed'
import { findBrowser, findBrowserOrThrow } from './browser/findBrowser'
import { OutsideLinks } from './browser/outsideLinks'
import { Dialogs } from './menusAndDialogs/dialogs'
import { Menus } from './menusAndDialogs/menus'
import { Overlays } from './menusAndDialogs/overlays'
import { LinuxTrayIcon } from './menusAndDialogs/tray/linuxTrayIcon'
import { WindowsTrayIcon } from './menusAndDialogs/tray/windowsTrayIcon'
import { readOrCreateHostName } from './pageServer/hostName'
import { PageServer, type PageSource } from './pageServer/pageServer'
import { nameWindowsOnWayland } from './system/desktopEntry'
import { commandOfThisCopy, loginItemOfThisCopy, type LoginItem, wasOpenedAtLogin } from './system/loginItem'
import { parseLaunchMessage, becomeOnlyCopyAndGetKey, ENDING } from './system/singleInstance'
import { SystemPrograms } from './system/systemPrograms'
import { watchForUnlockOnLinux, watchForWake } from './system/wakeWatch'
import type { Display } from './windows/prepareWindowBrowser'
import type { ChromiumWindow } from './windows/window'
import { ChromiumWindows } from './windows/windows'

export interface ChromiumOptions {
  version: string
  isPackaged?: boolean
  /** The folder with the application's own files, such as its icons. */
  app: string
  source: PageSource
  /** The folder with Orvella's own data. */
  userData: string
  /** By default, the user's home folder. Tests and runs with simulated TVs use another one. */
  home?: string
  downloads?: string
  /** Lets pages connect only to this computer. */
  loopbackOnly: boolean
  devToolsPort?: number
  /** Only tests set this. Without it, "screen" is used, or "none" on a computer without a display. */
  display?: Display
  endProcess?: (code: number) => void
  /** Shows a text to the person who has started the application. By default, prints it to the console. */
  tell?: (text: string) => void
}

/** Gives the host access to the operating system. Shows the windows in an installed Chromium, Chrome or Edge. */
export class ChromiumDesktop implements Desktop {
  readonly platform = process.platform as PlatformName
  readonly buildKind: BuildKind
  readonly osRelease = release()
  readonly version: string
  readonly paths: DesktopPaths
  readonly windowButtonsInside = false
  readonly moveToApplicationsFolder = null
  private readonly events = new EventListeners<DesktopEvents>()
  private readonly system = new SystemPrograms(this.platform)
  private readonly loginItem: LoginItem
  private readonly links: OutsideLinks
  private readonly server: PageServer
  private readonly openWindows: ChromiumWindows
  private readonly overlays: Overlays
  private readonly menus: Menus
  private readonly dialogs: Dialogs
  private pageHandlers: PageHandlers | null = null
  private about: AboutPanel | null = null
  private launchKey = ''
  private isOnly: Promise<boolean> | null = null
  private ready: Promise<void> | null = null
  private quitting = false
  private isEnding = false
  private readonly lastWork = new Set<Promise<unknown>>()
  private stopWatching = () => {}
  private readonly filesWrittenAt: number | null

  constructor(private readonly options: ChromiumOptions) {
    const { version, isPackaged, app, userData, loopbackOnly, source } = options
    const { platform } = this
    this.version = version
    this.buildKind = isPackaged ? 'packaged' : 'source'
    this.paths = pathsFor(options)
    this.filesWrittenAt = this.readTimeOfFiles()
    this.loginItem = loginItemOfThisCopy(platform, options.home)
    this.links = new OutsideLinks(this.system, { platform, userData, loopbackOnly })
    this.openWindows = new ChromiumWindows(() => {
      if (!this.quitting) this.events.fire('window-all-closed')
    })
    this.overlays = new Overlays({
      onLoaded: (window) => window.markPageAsLoaded(),
      onMoved: (window) => this.openWindows.readBoundsFromBrowser(window),
      onChosen: (key, window) => this.menus.runItem(key, window),
      onOutsideAddress: (address) => this.pageHandlers?.onOutsideAddress(address),
      answerRequest: (request) =>
        request.about === 'tray-menu'
          ? this.menus.createTrayMenuItems()
          : this.dialogs.answerFileRequest(request),
    })
    this.menus = new Menus(this.overlays, {
      quit: () => this.quit(),
      showAbout: (window) => this.showAbout(window),
    })
    this.dialogs = new Dialogs(this.overlays, this.openWindows, this)
    this.server = new PageServer({
      secret: randomBytes(24).toString('base64url'),
      hostName: () => (this.hasDisplay ? undefined : readOrCreateHostName(userData)),
      source,
      app,
      loopbackOnly,
      pageHandlers: () => this.pageHandlers!,
      windowFor: (id) => this.openWindows.findByIdOrNewestIfNull(id),
      onOverlay: (window, socket) => this.overlays.connect(window, socket),
      onLaunch: (message) => this.answerLaunch(message),
    })
  }

  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): Remover {
    return this.events.on(event, listener)
  }

  requestSingleInstance(argv: string[]): Promise<boolean> {
    const launch = { argv, version: this.version }
    this.isOnly ??= becomeOnlyCopyAndGetKey(this.paths.userData, launch, (port) =>
      this.server.listen(port),
    ).then((key) => {
      this.launchKey = key ?? ''
      return key !== null
    })
    return this.isOnly
  }

  /**
   * Starts the browser for the first window while the host is still starting. Also calls `requestSingleInstance`,
   * because only the first copy of Orvella may start a browser.
   */
  async startBrowserEarly(argv: string[]): Promise<void> {
    if (wasOpenedAtLogin(argv)) return
    try {
      if (!(await this.requestSingleInstance(argv))) return
      await this.whenReady()
      this.openWindows.startBrowserEarly()
    } catch {
      // The host awaits the same promises later, gets the same error, and shows it to the user.
    }
  }

  /** Prepares the browser. Call `requestSingleInstance` first: without it, no window can be opened. */
  whenReady(): Promise<void> {
    this.ready ??= this.prepareToOpenWindows()
    return this.ready
  }

  get hasDisplay(): boolean {
    return this.display !== 'none'
  }

  private get display(): Display {
    return this.options.display ?? (isThereADisplay(this.platform) ? 'screen' : 'none')
  }

  private async prepareToOpenWindows(): Promise<void> {
    // In a smoke test, the server isn't started, so no browser is needed.
    if (!this.server.isListening) return
    mkdirSync(this.paths.temp, { recursive: true, mode: 0o700 })
    if (!wasOpenedAtLogin()) this.loginItem.updatePaths()
    const program = this.hasDisplay ? findBrowserOrThrow() : findBrowser()
    if (this.display === 'screen') {
      this.watchForWakeAndUnlock()
      if (this.platform === 'linux')
        nameWindowsOnWayland(commandOfThisCopy(), join(this.paths.app, 'icons', 'orvella.svg'))
    }
    this.createBrowsers(program)
  }

  private watchForWakeAndUnlock(): void {
    watchForWake(() => this.events.fire('resume'))
    this.stopWatching = watchForUnlockOnLinux(() => this.events.fire('unlock-screen'))
  }

  private createBrowsers(program: string | null): void {
    const { display, platform } = this
    const { userData, loopbackOnly, devToolsPort } = this.options
    const { origin, cookie, startPages } = this.server
    const page = {
      origin,
      cookie,
      startPages,
      onUpdate: () => this.overlays.endQuestionsOfHiddenWindows(),
      onOutsideAddress: (address: string, opensWindow?: boolean) => {
        if (!opensWindow || !this.links.openIfSentBackByMacOS(address))
          this.pageHandlers?.onOutsideAddress(address)
      },
    }
    const setup = { ...page, program, display, platform, userData, loopbackOnly }
    this.openWindows.createBrowsers(setup, devToolsPort, () => {
      const advice = `Check that ${basename(program!)} opens by itself, then start Orvella again.`
      this.showErrorBox("Orvella couldn't open its window", advice)
      this.exit(1)
    })
  }

  /**
   * Answers a message of another launch of Orvella, which looks for a running copy (see `becomeOnlyCopyAndGetKey`). The
   * answer is a text for the user, `ENDING`, or the proof that this copy knows the launch key. Null if the message has
   * a wrong key.
   */
  private answerLaunch(message: string): string | null {
    const launch = parseLaunchMessage(message, this.launchKey)
    if (!launch || 'proof' in launch) return launch?.proof ?? null
    if (!this.isEnding && this.readTimeOfFiles() !== this.filesWrittenAt)
      this.events.fire('launch-after-move')
    if (!this.isEnding && launch.version && isNewerVersion(launch.version, this.version))
      this.events.fire('launch-of-newer-version')
    if (this.isEnding) return this.events.fireAndCheckIfPrevented('launch-while-ending') ? '' : ENDING
    setImmediate(() => this.events.fire('second-instance', launch.argv, wasOpenedAtLogin(launch.argv)))
    return this.hasDisplay ? '' : this.howToOpenInBrowser
  }

  /**
   * Returns when the files of this copy were written. Null if they can't be read, for example because the user has
   * moved them or unplugged their drive. If Orvella runs from its source code, returns 0, because each build writes the
   * files again.
   */
  private readTimeOfFiles(): number | null {
    try {
      const { mtimeMs } = statSync(join(this.paths.app, 'overlay.js'))
      return this.buildKind === 'source' ? 0 : mtimeMs
    } catch {
      return null
    }
  }

  quit(): void {
    if (this.quitting || this.events.fireAndCheckIfPrevented('before-quit')) return
    this.quitting = true
    for (const window of this.windows()) window.close()
    this.quitting = false
    if (this.windows().length > 0) return
    this.events.fire('will-quit')
    this.exit(0)
  }

  /** Ends the browsers first, so that they save the data of their pages. */
  exit(code: number): void {
    this.isEnding = true
    const isDone = this.openWindows.endBrowsers().finally(() => Promise.all(this.lastWork))
    void isDone.finally(() => {
      this.stopWatching()
      this.server.close()
      ;(this.options.endProcess ?? process.exit)(code)
    })
  }

  finishBeforeExit(work: Promise<unknown>): void {
    const ended = work.then(
      () => void this.lastWork.delete(ended),
      () => void this.lastWork.delete(ended),
    )
    this.lastWork.add(ended)
  }

  setPageHandlers(handlers: PageHandlers): void {
    this.pageHandlers = handlers
  }

  createWindow(options: WindowOptions): ChromiumWindow {
    const window = this.openWindows.create(options)
    if (!this.hasDisplay) {
      this.overlays.redirectTabsOfClosedWindows()
      if (options.show) (this.options.tell ?? console.log)(this.howToOpenInBrowser)
    }
    return window
  }

  windows(): ChromiumWindow[] {
    return this.openWindows.allExceptQuestionWindows()
  }

  private get howToOpenInBrowser(): string {
    const address = this.server.addressWithSecret
    return `There is no display here. Open Orvella in a browser on this computer: ${address}`
  }

  setAboutPanel(about: AboutPanel): void {
    this.about = about
  }

  private showAbout(window: ChromiumWindow): void {
    if (!this.about) return
    const { name, version, website } = this.about
    const detail = `Version ${version}\n${website}`
    void this.showMessageBox({ message: name, detail, buttons: ['OK'] }, window)
  }

  setApplicationMenu(menu: MenuItem[]): void {
    this.menus.setApplicationMenu(menu)
  }

  async createTray(icon: string, toolTip: string): Promise<DesktopTray> {
    return this.menus.createTray(this.options.display ? null : this.createTrayIcon(icon, toolTip))
  }

  private createTrayIcon(icon: string, toolTip: string): DesktopTray | null {
    if (this.platform === 'win32') {
      const program = join(this.paths.app, 'windowsTray.cjs')
      // `convertTrayIcon` in script/build.mjs makes this file.
      return new WindowsTrayIcon(program, icon.replace(/\.svg$/, '.ico'), toolTip)
    }
    if (this.platform !== 'linux' || !process.env.DISPLAY) return null
    return LinuxTrayIcon.create(icon, toolTip, () => this.events.fire('activate'))
  }

  showContextMenu(menu: MenuItem[], owner: DesktopWindow): Promise<string | null> {
    return this.menus.showContextMenu(menu, owner)
  }

  showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow | null): Promise<{ response: number }> {
    return this.dialogs.showMessageBox(options, owner)
  }

  showErrorBox(title: string, text: string): void {
    ;(this.options.tell ?? console.error)(`${title}: ${text}`)
    // Another program shows this message, so that it stays visible when Orvella ends.
    if (!this.options.display) void this.system.showError(title, text)
  }

  showOpenDialog(
    options: OpenDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; paths: string[] }> {
    return this.dialogs.showOpenDialog(options, owner)
  }

  showSaveDialog(
    options: SaveDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; path: string | null }> {
    return this.dialogs.showSaveDialog(options, owner)
  }

  getLoginItem(): LoginItemSettings {
    return { openAtLogin: this.loginItem.isOn, wasOpenedAtLogin: wasOpenedAtLogin() }
  }

  setOpenAtLogin(openAtLogin: boolean): void {
    this.loginItem.set(openAtLogin)
  }

  /**
   * Returns false, because only installed applications can register a URL scheme. So after a sign-in, the browser sends
   * the result to an address on this computer instead.
   */
  registerUrlSchemeIfInstalled(): boolean {
    return false
  }

  openExternal(url: string): Promise<void> {
    return this.links.open(url)
  }

  async openPath(path: string): Promise<string> {
    return this.system.open(path).then(
      () => '',
      (error: Error) => error.message,
    )
  }

  showItemInFolder(path: string): void {
    this.system
      .showInFolder(path)
      .catch((error: unknown) => console.warn(`[Desktop] ${path} could not be shown:`, error))
  }

  startAccessingGrant(): () => void {
    return () => {}
  }

  canUpdateInItsFolder(): boolean | null {
    return this.platform === 'darwin' ? true : null
  }
}

function pathsFor({ userData, app, home = homedir(), downloads }: ChromiumOptions): DesktopPaths {
  return {
    userData,
    home,
    temp: join(userData, 'temp'),
    systemTemp: tmpdir(),
    downloads: downloads ?? join(home, 'Downloads'),
    documents: join(home, 'Documents'),
    pictures: join(home, 'Pictures'),
    app,
    executable: stableNodePath,
  }
}

function isThereADisplay(platform: PlatformName): boolean {
  return platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}
