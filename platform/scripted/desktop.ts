import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type {
  BuildMenu,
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
import { ScriptedWindow } from './window'

export interface Script {
  platform: PlatformName
  buildKind: BuildKind
  version: string
  /**
   * The folder that contains all other folders of this desktop, such as the data folder and the home folder. By
   * default, this is a new temporary folder.
   */
  root: string
  /** Simulates another running copy of the application. */
  otherCopyRuns: boolean
  refusesTray: boolean
  loginItem: LoginItemSettings | null
  /** The path of the program, such as one inside a macOS application bundle. */
  executable: string
  inApplicationsFolder: boolean | null
  /**
   * Called when the application asks to be moved to the Applications folder. Return false to simulate a system that
   * refuses this.
   */
  onMoveToApplications: (() => boolean) | null
  /**
   * `onMessageBox`, `onOpenDialog`, `onSaveDialog` and `onContextMenu` answer in place of the user. If one of these
   * functions is missing, its dialog or menu is cancelled.
   */
  onMessageBox: (options: MessageBoxOptions) => number | Promise<number>
  onOpenDialog: (options: OpenDialogOptions) => string[] | null
  onSaveDialog: (options: SaveDialogOptions) => string | null
  onContextMenu: (menu: MenuItem[]) => string | null | Promise<string | null>
  /** Throw an error to simulate an address that no application can open. */
  onOpenExternal: (url: string) => void
}

export interface ScriptedTray extends DesktopTray {
  openMenu(): Promise<MenuItem[]>
}

/**
 * Replaces the operating system in tests. Answers from a script, records most calls, and can imitate each system and
 * build.
 */
export class ScriptedDesktop implements Desktop {
  readonly platform: PlatformName
  readonly buildKind: BuildKind
  readonly osRelease = '1.2.3'
  readonly version: string
  readonly paths: DesktopPaths
  readonly windowButtonsInside: boolean
  readonly hasDisplay = true
  /** How the simulated user and system react. Tests may change it later, except for what the constructor reads. */
  readonly script: Partial<Script>
  readonly calls: { name: string; args: unknown[] }[] = []
  /** Grants that the system refuses with the error EPERM, as after the user has moved or renamed a folder. */
  readonly brokenGrants = new Set<string>()
  readonly accessesHeld: string[] = []
  readonly moveToApplicationsFolder: (() => boolean) | null
  applicationMenu: MenuItem[] = []
  tray: ScriptedTray | null = null
  pageHandlers: PageHandlers | null = null
  /** Null until the application has ended. */
  exitCode: number | null = null
  private readonly events = new EventListeners<DesktopEvents>()
  private readonly open: ScriptedWindow[] = []
  private windowCount = 0
  private quitting = false

  constructor(script: Partial<Script> = {}) {
    this.script = script
    this.platform = script.platform ?? 'linux'
    this.windowButtonsInside = this.platform === 'darwin'
    this.buildKind = script.buildKind ?? 'source'
    this.version = script.version ?? '1.0.80'
    this.moveToApplicationsFolder = script.onMoveToApplications ?? null
    const root = script.root ?? mkdtempSync(join(tmpdir(), 'scripted-desktop-'))
    const folder = (name: string) => {
      mkdirSync(join(root, name), { recursive: true })
      return join(root, name)
    }
    this.paths = {
      userData: folder('data'),
      home: folder('home'),
      temp: folder('temp'),
      systemTemp: folder('temp'),
      downloads: folder('home/Downloads'),
      documents: folder('home/Documents'),
      pictures: folder('home/Pictures'),
      app: folder('app'),
      executable: script.executable ?? join(root, 'app', 'orvella'),
    }
  }

  /** The arguments of all recorded calls to one method, in order. */
  callsTo(name: string): unknown[][] {
    return this.calls.filter((call) => call.name === name).map((call) => call.args)
  }

  fire<E extends keyof DesktopEvents>(event: E, ...args: DesktopEvents[E]): void {
    this.events.fire(event, ...args)
  }

  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): Remover {
    return this.events.on(event, listener)
  }

  async requestSingleInstance(argv: string[]): Promise<boolean> {
    this.recordCall('requestSingleInstance', argv)
    return !this.script.otherCopyRuns
  }

  async whenReady(): Promise<void> {}

  quit(): void {
    this.recordCall('quit')
    if (this.exitCode !== null || this.quitting || this.events.fireAndCheckIfPrevented('before-quit')) return
    this.quitting = true
    for (const window of [...this.open]) window.close()
    this.quitting = false
    if (this.open.length > 0) return
    this.events.fire('will-quit')
    this.exitCode = 0
  }

  exit(code: number): void {
    this.recordCall('exit', code)
    this.exitCode = code
  }

  finishBeforeExit(): void {}

  setPageHandlers(handlers: PageHandlers): void {
    this.pageHandlers = handlers
  }

  createWindow(options: WindowOptions): ScriptedWindow {
    this.recordCall('createWindow', options)
    const window = new ScriptedWindow((this.windowCount += 1), options, (closed) => {
      this.open.splice(this.open.indexOf(closed), 1)
      if (this.open.length === 0 && !this.quitting) this.events.fire('window-all-closed')
    })
    this.open.push(window)
    return window
  }

  windows(): ScriptedWindow[] {
    return [...this.open]
  }

  setAboutPanel(about: AboutPanel): void {
    this.recordCall('setAboutPanel', about)
  }

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu
  }

  async createTray(icon: string): Promise<ScriptedTray> {
    this.recordCall('createTray', icon)
    if (this.script.refusesTray) throw new Error('This system has no place for a tray icon')
    let build: BuildMenu = () => []
    const tray: ScriptedTray = {
      refreshMenu: () => this.recordCall('refreshMenu'),
      setMenu: (next) => void (build = next),
      openMenu: async () => build(),
    }
    this.tray = tray
    return tray
  }

  async showContextMenu(menu: MenuItem[], owner: DesktopWindow): Promise<string | null> {
    this.recordCall('showContextMenu', menu, owner)
    return (await this.script.onContextMenu?.(menu)) ?? null
  }

  async showMessageBox(
    options: MessageBoxOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ response: number }> {
    this.recordCall('showMessageBox', options, owner ?? null)
    return { response: (await this.script.onMessageBox?.(options)) ?? options.cancelId ?? 0 }
  }

  showErrorBox(title: string, text: string): void {
    this.recordCall('showErrorBox', title, text)
  }

  async showOpenDialog(
    options: OpenDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; paths: string[]; grants?: string[] }> {
    this.recordCall('showOpenDialog', options, owner ?? null)
    const paths = this.script.onOpenDialog?.(options) ?? []
    return {
      canceled: paths.length === 0,
      paths,
      ...(this.givesGrants(options.wantGrants) && { grants: paths.map(fakeGrantForPath) }),
    }
  }

  async showSaveDialog(
    options: SaveDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; path: string | null; grant?: string }> {
    this.recordCall('showSaveDialog', options, owner ?? null)
    const path = this.script.onSaveDialog?.(options) ?? null
    return {
      canceled: path === null,
      path,
      ...(path !== null && this.givesGrants(true) && { grant: fakeGrantForPath(path) }),
    }
  }

  getLoginItem(): LoginItemSettings | null {
    return this.script.loginItem ?? null
  }

  setOpenAtLogin(openAtLogin: boolean): void {
    this.recordCall('setOpenAtLogin', openAtLogin)
  }

  registerUrlSchemeIfInstalled(scheme: string): boolean {
    this.recordCall('registerUrlSchemeIfInstalled', scheme)
    return true
  }

  async openExternal(url: string): Promise<void> {
    this.recordCall('openExternal', url)
    this.script.onOpenExternal?.(url)
  }

  async openPath(path: string): Promise<string> {
    this.recordCall('openPath', path)
    return ''
  }

  showItemInFolder(path: string): void {
    this.recordCall('showItemInFolder', path)
  }

  startAccessingGrant(grant: string): () => void {
    this.recordCall('startAccessingGrant', grant)
    if (this.brokenGrants.has(grant)) {
      throw Object.assign(new Error('EPERM: operation not permitted'), { code: 'EPERM' })
    }
    this.accessesHeld.push(grant)
    return () => {
      this.recordCall('stopAccessingGrant', grant)
      this.accessesHeld.splice(this.accessesHeld.lastIndexOf(grant), 1)
    }
  }

  canUpdateInItsFolder(): boolean | null {
    return this.script.inApplicationsFolder ?? null
  }

  private recordCall(name: string, ...args: unknown[]): void {
    this.calls.push({ name, args })
  }

  private givesGrants(wanted: boolean | undefined): boolean {
    return Boolean(wanted) && this.buildKind === 'mac-app-store'
  }
}

/** The grant that a dialog of this desktop gives for a path. */
export function fakeGrantForPath(path: string): string {
  return `grant:${path}`
}
