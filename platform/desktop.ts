/**
 * What the host expects of the system it runs on: life, windows, menus, questions, paths.
 *
 * Menus and dialogs are plain data here; how they are drawn is each filling's own business. `chromium/` is
 * the one that people use, `scripted/` answers from a script and is made for tests.
 */

export type PlatformName = 'darwin' | 'win32' | 'linux'

/** Store builds can't update themselves; a source checkout neither. */
export type BuildKind = 'source' | 'packaged' | 'mac-app-store' | 'microsoft-store'

export type Remover = () => void

export interface DesktopPaths {
  /** The data folder of this application (development mode has one of its own). */
  readonly userData: string
  readonly home: string
  /** Only their user can open it, and only this application leaves things there. */
  readonly temp: string
  /** Where all programs leave what soon vanishes. */
  readonly systemTemp: string
  readonly downloads: string
  readonly documents: string
  readonly pictures: string
  /** The folder with the application's own files: the built page, icons, launcher. */
  readonly app: string
  /** The program that was started. */
  readonly executable: string
}

export interface DesktopEvents {
  /** Another launch was turned away; `argv` is its command line. */
  'second-instance': [argv: string[]]
  /** The system handed over an address of one of our schemes. */
  'open-url': [url: string]
  /** The system asks the application to come forward, as by a click on its Dock icon. */
  activate: []
  'window-all-closed': []
  /** Every request to quit passes here; `hold` stops it. */
  'before-quit': [event: { hold(): void }]
  'will-quit': []
  resume: []
  'unlock-screen': []
}

export interface WindowOptions {
  /** Path and query on the page's own origin, such as "/". */
  page: string
  title: string
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  resizable: boolean
  maximizable: boolean
  show: boolean
  backgroundColor: string
  /** Where macOS puts its window buttons inside a window without a title bar. */
  windowButtons?: { x: number; y: number }
  openDevTools?: boolean
}

export interface WindowEvents {
  /** The window is about to close; `hold` keeps it. */
  close: [event: { hold(): void }]
  closed: []
  /** After the first load and every reload. */
  'load-finished': []
  maximize: []
  unmaximize: []
}

/** A page's end of the ordered channel. A reload is a new page: nothing late reaches it. */
export interface DesktopPage {
  readonly destroyed: boolean
  readonly window: DesktopWindow
  send(frame: string | Uint8Array): void
}

export interface DesktopWindow {
  readonly id: number
  readonly destroyed: boolean
  readonly loaded: boolean
  readonly visible: boolean
  readonly minimized: boolean
  readonly maximized: boolean
  /** The page that is loaded now, if one has connected. */
  readonly page: DesktopPage | null
  show(): void
  hide(): void
  focus(): void
  minimize(): void
  restore(): void
  maximize(): void
  unmaximize(): void
  reload(): void
  /** Of a file that the page holds under this number in its global `heldFiles`; null where the browser can't tell. */
  pathOfFile(held: number): Promise<string | null>
  /** Asks the window to close; its `close` listeners may hold it. */
  close(): void
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover
}

export interface SmallCopy {
  type: string
  bytes: Uint8Array
}

/** What the host does with what pages send. */
export interface PageTraffic {
  /** One frame of the ordered channel. */
  onFrame(page: DesktopPage, frame: string | Uint8Array): void
  onPageClosed?(page: DesktopPage): void
  /** A question that blocks the page's script until it is answered. */
  onSynchronousRequest(window: DesktopWindow, text: string): string
  /** A link leads away from the page or wants a window of its own. The page itself never goes there. */
  onOutsideAddress(address: string): void
  /**
   * A picture from disk, for a place of that width if the page names one. `serve` streams a file with type, range and
   * validator, or the small copy of it that `shrink` makes, which is only called when the browser keeps none. What is
   * answered instead of it goes out without a body.
   */
  onLocalFile(
    path: string,
    serve: (path: string, shrink?: () => Promise<SmallCopy | null>) => Promise<void>,
    width: number | null,
  ): Promise<{ status: number; statusText: string } | void>
  /** What the page needs to know before its first line runs. Read anew at each load. */
  pageValues(window: DesktopWindow): Record<string, unknown>
}

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'delete'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'close'
  | 'front'
  | 'quit'
  | 'about'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'services'

export interface MenuItem {
  type?: 'normal' | 'separator' | 'checkbox'
  id?: string
  label?: string
  enabled?: boolean
  checked?: boolean
  /** Such as "CmdOrCtrl+U". */
  accelerator?: string
  role?: MenuRole
  submenu?: MenuItem[]
  click?: () => void
}

/** What the system tells about the application when somebody asks. */
export interface AboutPanel {
  name: string
  version: string
  website: string
}

export interface MessageBoxOptions {
  title?: string
  message: string
  detail?: string
  buttons: string[]
  defaultId?: number
  cancelId?: number
  type?: 'none' | 'info' | 'question' | 'warning' | 'error'
  noLink?: boolean
  /** Path of a picture. */
  icon?: string
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface OpenDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  message?: string
  kind: 'file' | 'folder'
  multiple?: boolean
  createFolder?: boolean
  filters?: FileFilter[]
  /** Store builds on macOS also answer a grant for each path. */
  wantGrants?: boolean
}

export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
}

export interface LoginItemSettings {
  openAtLogin?: boolean
  wasOpenedAtLogin?: boolean
  wasOpenedAsHidden?: boolean
}

export interface DesktopTray {
  /** Its user surely sees it. Systems that can't tell count as false. */
  readonly isSeen: boolean
  /** Called at each opening of the menu, so that it is never out of date. */
  setMenu(build: () => MenuItem[] | Promise<MenuItem[]>): void
  /** For systems that open the menu without asking for it: its content has changed. */
  refreshMenu(): void
  setToolTip(text: string): void
  destroy(): void
}

export interface Desktop {
  readonly platform: PlatformName
  readonly buildKind: BuildKind
  /** The system's release, for reports. */
  readonly osRelease: string
  readonly version: string
  readonly paths: DesktopPaths
  /** The system's buttons of a window lie over its page, as macOS puts them where there is no title strip. */
  readonly windowButtonsInside: boolean

  /** False when another copy runs on the same data; that copy then gets `second-instance`. */
  requestSingleInstance(argv: string[]): Promise<boolean>
  whenReady(): Promise<void>
  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): Remover
  /** Asks to quit: `before-quit`, then the windows close, then `will-quit`. */
  quit(): void
  /** Ends at once, without asking anybody. */
  exit(code: number): void

  /** Must be set before the first window opens. */
  handlePages(traffic: PageTraffic): void
  createWindow(options: WindowOptions): DesktopWindow
  windows(): DesktopWindow[]

  setAboutPanel(about: AboutPanel): void
  setApplicationMenu(menu: MenuItem[]): void
  /** Rejects where the system offers no place for one. */
  createTray(icon: string): Promise<DesktopTray>
  /** Answers the chosen item's id, or null. */
  showContextMenu(menu: MenuItem[], owner: DesktopWindow): Promise<string | null>
  showMessageBox(options: MessageBoxOptions, owner?: DesktopWindow | null): Promise<{ response: number }>
  showErrorBox(title: string, text: string): void
  showOpenDialog(
    options: OpenDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; paths: string[]; grants?: string[] }>
  showSaveDialog(
    options: SaveDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; path: string | null; grant?: string }>

  /** Null where the system has no login items. */
  getLoginItem(): LoginItemSettings | null
  setLoginItem(settings: { openAtLogin: boolean; openAsHidden: boolean }): void
  registerUrlScheme(scheme: string): boolean

  /** Opens an address with the system's handler; rejects when none takes it. */
  openExternal(url: string): Promise<void>
  /** Opens a file or folder; an empty text means success. */
  openPath(path: string): Promise<string>
  showItemInFolder(path: string): void

  /** Folder grants of a sandboxed build: begins access and answers how to end it, or rejects. */
  startAccessingGrant(grant: string): () => void
  /** Whether it lies where macOS wants its applications; null where no system tells. */
  isInApplicationsFolder(): boolean | null
  /** Answers whether the system has agreed; then it starts the application again. Null where none offers it. */
  readonly moveToApplicationsFolder: (() => boolean) | null
}
