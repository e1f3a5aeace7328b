import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir, release, tmpdir } from 'node:os'
import { basename, dirname, isAbsolute, join } from 'node:path'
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
  MenuRole,
  MessageBoxOptions,
  OpenDialogOptions,
  PageTraffic,
  PlatformName,
  Remover,
  SaveDialogOptions,
  WindowOptions,
} from '../desktop'
import { EventListeners } from '../events'
import { browserFlags, outsideFlags } from './browser/browserFlags'
import type { BrowserStart } from './browser/browserFlags'
import { disablePasswordManager } from './browser/browserPreferences'
import { BrowserProcess } from './browser/browserProcess'
import { answeringDrives } from './menusAndDialogs/drives'
import { findBrowser } from './browser/findBrowser'
import { createFolder, pathExists, readFolder, startingFolder } from './menusAndDialogs/folders'
import type { Folder, OverlayRequest, Question } from './menusAndDialogs/overlay/messages'
import { Overlays } from './menusAndDialogs/overlays'
import { LOGIN_FLAG, LoginItem, stableProgramPath } from './system/loginItem'
import { drawMenu, itemAt } from './menusAndDialogs/menuItems'
import { claimSingleInstance, readLaunch } from './system/singleInstance'
import { PageServer } from './pageServer/pageServer'
import type { PageSource } from './pageServer/pageServer'
import { dropStaleLock } from './browser/profileLock'
import { profilesFolder } from './browser/snapStore'
import { WindowBrowser, QUESTION_PAGE } from './windows/windowBrowser'
import type { Memory } from './windows/windowBrowser'
import { ReturnedLinks } from './browser/returnedLinks'
import { SystemPrograms } from './system/systemPrograms'
import { TrayIcon } from './menusAndDialogs/trayIcon'
import { watchForUnlock, watchForWake } from './system/wakeWatch'
import { ChromiumWindow } from './windows/window'

export interface ChromiumOptions {
  version: string
  isPackaged?: boolean
  /** The folder with the application's own files, such as its icons. */
  app: string
  source: PageSource
  /** The data folder. `home` and `downloads` are those of the system by default. */
  userData: string
  home?: string
  downloads?: string
  /** Lets pages connect only to this computer. */
  loopbackOnly: boolean
  devToolsPort?: number
  /**
   * "headless" runs the browser without visible windows, for tests. "none" starts no browser, for computers without a
   * display: users open the page in a browser themselves.
   */
  display?: 'screen' | 'headless' | 'none'
  endProcess?: (code: number) => void
  /** Shows a text to the person who has started the application. By default, it goes to the console. */
  tell?: (text: string) => void
}

/** The desktop that users get. Its windows are those of an installed Chromium, Chrome or Edge. */
export class ChromiumDesktop implements Desktop {
  readonly platform = process.platform as PlatformName
  readonly buildKind: BuildKind
  readonly osRelease = release()
  readonly version: string
  readonly paths: DesktopPaths
  readonly windowButtonsInside = false
  readonly moveToApplicationsFolder = null
  private readonly events = new EventListeners<DesktopEvents>()
  private readonly system: SystemPrograms
  private readonly loginItem: LoginItem
  private readonly server: PageServer
  private readonly overlays: Overlays
  private readonly open: ChromiumWindow[] = []
  private readonly asked = new Set<string>()
  private readonly returnedLinks = new ReturnedLinks(this.platform)
  private mainBrowser!: WindowBrowser
  /**
   * A second browser, which shows questions while all windows are hidden. The hidden pages keep running in the first
   * one.
   */
  private questionBrowser!: WindowBrowser
  private traffic: PageTraffic | null = null
  private launchKey = ''
  private isOnly: Promise<boolean> | null = null
  private ready: Promise<void> | null = null
  private windowCount = 0
  private quitting = false
  private stopWatching = () => {}
  private about: AboutPanel | null = null
  private applicationMenu: MenuItem[] = []
  private trayMenu: (() => MenuItem[] | Promise<MenuItem[]>) | null = null
  private openTrayMenu: MenuItem[] = []
  private drives: string[] = []

  constructor(private readonly options: ChromiumOptions) {
    const home = options.home ?? homedir()
    this.version = options.version
    this.buildKind = options.isPackaged ? 'packaged' : 'source'
    this.paths = {
      userData: options.userData,
      home,
      temp: join(options.userData, 'temp'),
      systemTemp: tmpdir(),
      downloads: options.downloads ?? join(home, 'Downloads'),
      documents: join(home, 'Documents'),
      pictures: join(home, 'Pictures'),
      app: options.app,
      executable: process.execPath,
    }
    this.system = new SystemPrograms(this.platform)
    // The command that starts Orvella at login. It is the current command without the address of a sign-in, which is
    // only valid now.
    const command = [stableProgramPath(process.execPath), ...process.argv.slice(1)].filter(
      (part) => part !== LOGIN_FLAG && !part.includes('://'),
    )
    // Tests pass another home folder, and must not change the user's real settings.
    const { XDG_CONFIG_HOME: chosen = '' } = process.env
    const configFolder = !options.home && isAbsolute(chosen) ? chosen : undefined
    this.loginItem = new LoginItem(this.platform, home, command, configFolder)
    this.overlays = new Overlays({
      onLoaded: (window) => window.noteLoaded(),
      onMoved: (window) =>
        void this.browserOf(window)
          .noteBounds(window)
          .catch(() => {}),
      onChosen: (key, window) => this.choose(key, window),
      onOutsideAddress: (address) => this.traffic?.onOutsideAddress(address),
      answerRequest: (request) => this.answerOverlay(request),
    })
    this.server = new PageServer({
      secret: randomBytes(24).toString('base64url'),
      hostName: () => (this.hasDisplay ? undefined : ownHostName(this.paths.userData)),
      source: options.source,
      app: options.app,
      loopbackOnly: options.loopbackOnly,
      traffic: () => this.traffic!,
      windowFor: (id) => this.windowFor(id),
      onOverlay: (window, socket) => this.overlays.connect(window, socket),
      onLaunch: (message) => {
        const launch = readLaunch(message, this.launchKey)
        if (!launch || 'proof' in launch) return launch?.proof ?? null
        setImmediate(() => this.events.fire('second-instance', launch.argv))
        return this.mainBrowser?.hasDisplay === false ? this.invitation() : ''
      },
    })
  }

  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): Remover {
    return this.events.on(event, listener)
  }

  requestSingleInstance(argv: string[]): Promise<boolean> {
    this.isOnly ??= claimSingleInstance(this.paths.userData, argv, (port) => this.server.listen(port)).then(
      ({ isOnly, key }) => {
        this.launchKey = key
        return isOnly
      },
    )
    return this.isOnly
  }

  /** Starts the browser for the first window while the host is still starting. */
  async startAhead(argv: string[]): Promise<void> {
    if (argv.includes(LOGIN_FLAG)) return
    try {
      if (!(await this.requestSingleInstance(argv))) return
      await this.whenReady()
      this.mainBrowser?.startAhead()
    } catch {
      // Ignored here, because the host gets the same error later and shows it to the user.
    }
  }

  whenReady(): Promise<void> {
    this.ready ??= this.prepare()
    return this.ready
  }

  get hasDisplay(): boolean {
    return this.display !== 'none'
  }

  private get display(): 'screen' | 'headless' | 'none' {
    return this.options.display ?? (isThereADisplay(this.platform) ? 'screen' : 'none')
  }

  private async prepare(): Promise<void> {
    // In a smoke test, the server isn't started, and no browser is needed.
    if (!this.server.isListening) return
    mkdirSync(this.paths.temp, { recursive: true, mode: 0o700 })
    if (!process.argv.includes(LOGIN_FLAG)) this.loginItem.refresh()
    const { display } = this
    const browser = findBrowser()
    if (this.hasDisplay && !browser) {
      const named = process.env.ORVELLA_BROWSER
      throw new Error(
        named
          ? `ORVELLA_BROWSER names a browser that isn't there: ${named}`
          : 'Orvella shows its window with Chromium, Chrome or Edge. Install one of them, then start again.',
      )
    }
    if (display === 'screen') {
      watchForWake(() => this.events.fire('resume'))
      this.stopWatching = watchForUnlock(() => this.events.fire('unlock-screen'))
    }
    const profiles = profilesFolder(browser, this.paths.userData)
    const { origin, cookie, startPages } = this.server
    const { devToolsPort } = this.options
    const flags = (start: Omit<BrowserStart, 'loopbackOnly'>) =>
      browserFlags(
        {
          ...start,
          headless: start.headless || display === 'headless',
          loopbackOnly: this.options.loopbackOnly,
        },
        { isRoot: process.getuid?.() === 0, platform: this.platform },
      )
    const newBrowser = (own: Pick<BrowserStart, 'profile' | 'devToolsPort'>, onStartFailed: () => void) => {
      dropStaleLock(own.profile)
      if (display !== 'none') disablePasswordManager(own.profile)
      return new WindowBrowser({
        origin,
        cookie,
        startPages,
        start:
          display === 'none'
            ? null
            : (start, events) => BrowserProcess.start(browser!, flags({ ...start, ...own }), origin, events),
        openAnother:
          display === 'screen'
            ? (address) =>
                BrowserProcess.forward(browser!, flags({ address, headless: false, joins: true, ...own }))
            : null,
        onOutsideAddress: (address, opensWindow) => {
          if (!opensWindow || !this.returnedLinks.hasReturned(address)) {
            return this.traffic?.onOutsideAddress(address)
          }
          // Starts the browser without Orvella's profile folder, so that the link opens in the user's own profile.
          this.system
            .run(browser!, [address])
            .catch((error: unknown) => console.warn('[Desktop] A link could not be opened:', error))
        },
        memory: memoryIn(join(this.paths.userData, 'windows.json')),
        onArrange: () => this.overlays.dropUnseen(),
        onStartFailed,
      })
    }
    this.mainBrowser = newBrowser({ profile: join(profiles, 'window'), devToolsPort }, () => {
      const advice = `Check that ${basename(browser!)} opens by itself, then start Orvella again.`
      this.showErrorBox("Orvella couldn't open its window", advice)
      this.exit(1)
    })
    this.questionBrowser = newBrowser(
      {
        profile: join(profiles, 'questions'),
        devToolsPort: devToolsPort === undefined ? undefined : 0,
      },
      () => [...this.questionBrowser.windows].forEach((window) => window.close()),
    )
  }

  quit(): void {
    if (this.quitting || this.events.fireHoldable('before-quit')) return
    this.quitting = true
    for (const window of [...this.open]) window.close()
    this.quitting = false
    if (this.open.length > 0) return
    this.events.fire('will-quit')
    this.exit(0)
  }

  /** Ends the browsers first, so that they save the data of their pages. */
  exit(code: number): void {
    const ended = Promise.all([this.mainBrowser?.end(), this.questionBrowser?.end()])
    void ended.finally(() => {
      this.stopWatching()
      this.server.close()
      ;(this.options.endProcess ?? process.exit)(code)
    })
  }

  handlePages(traffic: PageTraffic): void {
    this.traffic = traffic
  }

  createWindow(options: WindowOptions): ChromiumWindow {
    const window = this.addWindow(options)
    this.open.push(window)
    window.on('closed', () => {
      this.open.splice(this.open.indexOf(window), 1)
      if (this.open.length === 0 && !this.quitting) this.events.fire('window-all-closed')
    })
    if (!this.mainBrowser.hasDisplay) this.overlays.movePagesToNextWindow()
    if (!this.mainBrowser.hasDisplay && options.show) {
      ;(this.options.tell ?? console.log)(this.invitation())
    }
    return window
  }

  windows(): ChromiumWindow[] {
    return [...this.open]
  }

  setAboutPanel(about: AboutPanel): void {
    this.about = about
  }

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu
    this.showMenu()
  }

  /**
   * Creates a tray icon on Linux. The tray's menu is also part of the window's menu on all systems, because the icon
   * may be missing or invisible.
   */
  async createTray(icon: string): Promise<DesktopTray> {
    const hasTrays = this.platform === 'linux' && Boolean(process.env.DISPLAY) && !this.options.display
    const shown = hasTrays ? TrayIcon.create(icon, () => this.events.fire('activate')) : null
    const setMenu = (build: typeof this.trayMenu) => {
      this.trayMenu = build
      this.showMenu()
    }
    return {
      isSeen: false,
      setMenu(build) {
        setMenu(build)
        shown?.setMenu(build)
      },
      refreshMenu: () => shown?.refresh(),
      setToolTip: (text) => shown?.setToolTip(text),
      destroy() {
        setMenu(null)
        shown?.destroy()
      },
    }
  }

  async showContextMenu(menu: MenuItem[], owner: DesktopWindow): Promise<string | null> {
    const key = await this.overlays.ask(owner as ChromiumWindow, { kind: 'menu', items: drawMenu(menu) })
    const item = typeof key === 'string' ? itemAt(menu, key) : undefined
    item?.click?.()
    return item?.id ?? null
  }

  async showMessageBox(
    options: MessageBoxOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ response: number }> {
    const answer = await this.ask({ kind: 'message', options }, options.title, owner)
    return { response: typeof answer === 'number' ? answer : (options.cancelId ?? 0) }
  }

  showErrorBox(title: string, text: string): void {
    ;(this.options.tell ?? console.error)(`${title}: ${text}`)
    // Another program shows this message, so that it stays visible when Orvella ends.
    if (!this.options.display) void this.system.showError(title, text)
  }

  async showOpenDialog(
    options: OpenDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; paths: string[] }> {
    const folder = await this.openFolder(await startingFolder(options.defaultPath, this.paths.home))
    const answer = await this.ask({ kind: 'open', options, folder }, options.title, owner)
    const paths = Array.isArray(answer) ? answer.map(String) : []
    return { canceled: paths.length === 0, paths }
  }

  async showSaveDialog(
    options: SaveDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; path: string | null }> {
    const { defaultPath = '' } = options
    const place = isAbsolute(defaultPath) ? dirname(defaultPath) : this.paths.downloads
    const folder = await this.openFolder(await startingFolder(place))
    const question: Question = { kind: 'save', options, folder, name: basename(defaultPath) }
    const answer = await this.ask(question, options.title, owner)
    const path = typeof answer === 'string' ? answer : null
    return { canceled: path === null, path }
  }

  /** Looks for drives each time, because the user may have connected or removed some. */
  private async openFolder(path: string): Promise<Folder> {
    this.drives = await answeringDrives(this.platform)
    return readFolder(path, this.drives)
  }

  getLoginItem(): LoginItemSettings {
    const wasOpenedAtLogin = process.argv.includes(LOGIN_FLAG)
    return { openAtLogin: this.loginItem.isOn, wasOpenedAtLogin }
  }

  setLoginItem({ openAtLogin }: { openAtLogin: boolean; openAsHidden: boolean }): void {
    this.loginItem.set(openAtLogin)
  }

  /**
   * Not supported, because it needs an installed application. Sign-ins return over an address on this computer instead.
   */
  registerUrlScheme(): boolean {
    return false
  }

  async openExternal(url: string): Promise<void> {
    const { href, protocol } = new URL(url)
    this.returnedLinks.noteOpened(href)
    const browser = process.getuid?.() === 0 && protocol.startsWith('http') ? findBrowser() : null
    if (!browser) return this.system.open(href)
    // Starts the browser directly, because the system would leave out the flags that a browser needs for root.
    const profile = join(profilesFolder(browser, this.paths.userData), 'outside')
    const flags = outsideFlags(href, profile, this.options.loopbackOnly)
    await this.system.run(browser, flags)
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

  /** Always true on macOS, because this application can update itself in any folder. */
  isInApplicationsFolder(): boolean | null {
    return this.platform === 'darwin' ? true : null
  }

  private invitation(): string {
    const address = this.server.addressWithSecret
    return `There is no display here. Open Orvella in a browser on this computer: ${address}`
  }

  private addWindow(options: WindowOptions, stage = this.mainBrowser): ChromiumWindow {
    const window = new ChromiumWindow((this.windowCount += 1), options, stage)
    stage.add(window)
    return window
  }

  private windowFor(id: string | null): ChromiumWindow | null {
    if (id === null) return this.open.at(-1) ?? null
    const all = [this.mainBrowser, this.questionBrowser].flatMap((stage) => stage?.windows ?? [])
    return all.find((window) => String(window.id) === id) ?? null
  }

  private browserOf(window: ChromiumWindow): WindowBrowser {
    return this.questionBrowser.windows.includes(window) ? this.questionBrowser : this.mainBrowser
  }

  /** Shows a question. Returns null if the same question is already open, for example after a double-click. */
  private async ask(question: Question, title?: string, owner?: DesktopWindow | null): Promise<unknown> {
    const text = JSON.stringify(question)
    if (this.asked.has(text)) return null
    this.asked.add(text)
    try {
      return await this.askOnce(question, title, owner)
    } finally {
      this.asked.delete(text)
    }
  }

  /**
   * Shows the question in `owner` if that window is visible, otherwise in another visible window. If all are hidden, a
   * small new window opens for the question.
   */
  private async askOnce(
    question: Question,
    title = 'Orvella',
    owner?: DesktopWindow | null,
  ): Promise<unknown> {
    const window = [owner as ChromiumWindow | undefined, ...this.open].find((candidate) => candidate?.visible)
    if (window) {
      if (window.minimized) window.focus()
      return this.overlays.ask(window, question)
    }
    const size = question.kind === 'message' ? { width: 480, height: 300 } : { width: 860, height: 600 }
    const look = {
      resizable: false,
      maximizable: false,
      show: true,
      backgroundColor: '#1a1f28',
    }
    const own = this.addWindow({ page: QUESTION_PAGE, title, ...size, ...look }, this.questionBrowser)
    const answer = await this.overlays.ask(own, question)
    own.close()
    return answer
  }

  private async answerOverlay(request: OverlayRequest): Promise<unknown> {
    switch (request.about) {
      case 'folder':
        return readFolder(request.path, this.drives)
      case 'new-folder':
        return readFolder(await createFolder(request.parent, request.name), this.drives)
      case 'file-exists':
        return pathExists(request.path)
      case 'tray-menu':
        this.openTrayMenu = (await this.trayMenu?.()) ?? []
        return drawMenu(this.openTrayMenu, 'tray:')
    }
  }

  private showMenu(): void {
    this.overlays.showMenu(drawMenu(this.applicationMenu), this.trayMenu !== null)
  }

  private choose(key: string, window: ChromiumWindow): void {
    const item = key.startsWith('tray:')
      ? itemAt(this.openTrayMenu, key.slice('tray:'.length))
      : itemAt(this.applicationMenu, key)
    if (item?.enabled === false) return
    item?.click?.()
    if (item?.role) this.runRole(item.role, window)
  }

  private runRole(role: MenuRole, window: ChromiumWindow): void {
    switch (role) {
      case 'undo':
      case 'redo':
      case 'cut':
      case 'copy':
      case 'paste':
      case 'selectAll':
      case 'delete':
        return this.mainBrowser.edit(window, role)
      case 'reload':
        return this.mainBrowser.askToReload(window)
      case 'forceReload':
        return window.reload()
      case 'toggleDevTools':
        return this.mainBrowser.openDevTools(window)
      case 'togglefullscreen':
        return this.mainBrowser.toggleFullScreen(window)
      case 'minimize':
        return window.minimize()
      case 'zoom':
        return window.maximized ? window.unmaximize() : window.maximize()
      case 'close':
        return this.mainBrowser.askToClose(window)
      case 'quit':
        return this.quit()
      case 'about': {
        if (!this.about) return
        const { name, version, website } = this.about
        const detail = `Version ${version}\n${website}`
        void this.showMessageBox({ message: name, detail, buttons: ['OK'] }, window)
      }
    }
  }
}

/**
 * Browsers send cookies to all ports of a host. In the user's own browser, other servers on this computer would get the
 * cookie with the secret, so the page's server has a unique host name. It stays the same at each start, because the
 * page's local storage belongs to it.
 */
function ownHostName(folder: string): string {
  const file = join(folder, 'host-name')
  const known = existsSync(file) ? readFileSync(file, 'utf8') : ''
  if (/^\w+\.localhost$/.test(known)) return known
  const name = `${randomBytes(8).toString('hex')}.localhost`
  writeFileSync(file, name, { mode: 0o600 })
  return name
}

function isThereADisplay(platform: PlatformName): boolean {
  return platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

function memoryIn(path: string) {
  return {
    read(): Memory | null {
      try {
        return JSON.parse(readFileSync(path, 'utf8')) as Memory
      } catch {
        return null
      }
    },
    write: (memory: Memory) => writeFileSync(path, JSON.stringify(memory)),
  }
}
