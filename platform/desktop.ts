/**
 * What the host needs from the operating system: start and end, windows, menus, dialogs and paths.
 *
 * There are two implementations. `chromium/` is for users, and for tests of the whole application. `scripted/` is for
 * tests of the host: it shows nothing, and answers from a script.
 */

export type PlatformName = 'darwin' | 'win32' | 'linux'

/** Only a "packaged" build can update itself. */
export type BuildKind = 'source' | 'packaged' | 'mac-app-store' | 'microsoft-store'

export type Remover = () => void

export interface DesktopPaths {
  /** The data folder of this application. Development mode uses another folder. */
  readonly userData: string
  readonly home: string
  /** The folder for this application's temporary files. Other users of the computer can't open it. */
  readonly temp: string
  /** The folder for the temporary files of all programs. */
  readonly systemTemp: string
  readonly downloads: string
  readonly documents: string
  readonly pictures: string
  /** The folder with the application's own files, such as the built page and the icons. */
  readonly app: string
  /** The path of the running program, in a form that stays valid after an upgrade. */
  readonly executable: string
}

export interface DesktopEvents {
  /**
   * The application was started again, by the user or by the system at login. The second copy ends, and `argv` is its
   * command line.
   */
  'second-instance': [argv: string[], wasOpenedAtLogin?: boolean]
  /**
   * The user has started the application again while it is ending. The second copy opens as soon as the first one has
   * ended. A listener that starts the application itself calls `preventDefault`, which ends the second copy.
   */
  'launch-while-ending': [event: { preventDefault(): void }]
  /**
   * The user has moved or replaced the application's folder while it was running, and has now started it again. The
   * running copy has lost its files, so it must quit. The second copy then opens.
   */
  'launch-after-move': []
  /**
   * The user has downloaded a newer version into another folder and has now started it. If the running copy quits
   * during this event, the newer one opens. Otherwise, the newer one ends, and the running copy gets `second-instance`.
   */
  'launch-of-newer-version': []
  /** The user has opened an address whose scheme was registered with `registerUrlSchemeIfInstalled`. */
  'open-url': [url: string]
  /** The user wants to see the application, for example by a click on its Dock icon. */
  activate: []
  'window-all-closed': []
  /** Fired before the application quits. `preventDefault` prevents it. */
  'before-quit': [event: { preventDefault(): void }]
  'will-quit': []
  resume: []
  'unlock-screen': []
}

export interface WindowOptions {
  /** The path and the query of the page's address, such as "/". */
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
  /** Fired before the window closes. `preventDefault` prevents it. */
  close: [event: { preventDefault(): void }]
  closed: []
  /** Fired after the first load of the page and after every reload. */
  'load-finished': []
  maximize: []
  unmaximize: []
}

/**
 * The connection to a loaded page. A reload creates a new connection, so that the new page gets no messages for the old
 * one.
 */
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
  /** The connection to the window's page. Null while no page is connected. */
  readonly page: DesktopPage | null
  show(): void
  hide(): void
  /** Ends the page of a hidden window, which frees its memory. Does nothing while the window is visible. */
  unloadPageIfHidden(): void
  /** Loads the page again after `unloadPageIfHidden`, without showing the window. */
  loadPageIfUnloaded(): void
  focus(): void
  minimize(): void
  restore(): void
  maximize(): void
  unmaximize(): void
  reload(): void
  /**
   * Returns the path of a file that the user has dropped or chosen in the page, or null if the browser doesn't know the
   * path. The page must already have stored the file in its global `heldFiles`, under `fileNumber`.
   */
  pathOfHeldFile(fileNumber: number): Promise<string | null>
  /** Closes the window, unless a `close` listener prevents it. */
  close(): void
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover
}

export interface SmallCopy {
  type: string
  bytes: Uint8Array
}

/**
 * Makes a small copy of a picture. Returns null if that isn't possible. `isWanted` returns false as soon as the page
 * has cancelled its request, for example because the user has scrolled on.
 */
export type Shrink = (isWanted: () => boolean) => Promise<SmallCopy | null>

/** How the host handles requests of pages. */
export interface PageHandlers {
  /** Called for each message of a page, in order. */
  onFrame(page: DesktopPage, frame: string | Uint8Array): void
  /** Called for a request that blocks the page's script until it is answered. */
  onSynchronousRequest(window: DesktopWindow, text: string): string
  /** Called when a link or script wants to open another site or a new window. The browser doesn't open it. */
  onOutsideAddress(address: string): void
  /**
   * Called when a page requests a local picture. Call `serve` to send the file, or return a status to refuse the
   * request. If you pass `shrink` to `serve`, the small copy that it returns is sent instead. `shrink` isn't called if
   * the browser has that copy in its cache.
   *
   * `width` is the width at which the page shows the picture, if the request contains it. With a `part`, the page wants
   * only that part of the picture: "left,top,width,height", as fractions of the picture's size.
   */
  onLocalFile(
    path: string,
    serve: (path: string, shrink?: Shrink) => Promise<void>,
    width: number | null,
    part?: string | null,
  ): Promise<{ status: number; statusText: string } | void>
  /** Returns values that the page needs before its first script runs. Called each time a page loads. */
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
  /** The keyboard shortcut, such as "CmdOrCtrl+U". */
  accelerator?: string
  role?: MenuRole
  submenu?: MenuItem[]
  click?: () => void
}

/** The texts of the "About" dialog. */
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
  /** The response if the user closes the box without a choice, or if the same box is already open. By default 0. */
  cancelId?: number
  type?: 'none' | 'info' | 'question' | 'warning' | 'error'
  /** For native message boxes on Windows, which would show some buttons as links. `chromium/` ignores it. */
  noLink?: boolean
  /** The path of an icon for the message box. */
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
  /**
   * If true, the dialog of a Mac App Store build also returns a grant for each path. This build needs the grant to open
   * the path again after a restart.
   */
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

export type BuildMenu = () => MenuItem[] | Promise<MenuItem[]>

export interface DesktopTray {
  /**
   * `build` is called each time the user opens this menu. For the tray icon on Linux, it is called now and in
   * `refreshMenu` instead.
   */
  setMenu(build: BuildMenu): void
  /** Call this when the menu's content has changed. On Linux, the tray icon needs the menu before the user opens it. */
  refreshMenu(): void
}

export interface Desktop {
  readonly platform: PlatformName
  readonly buildKind: BuildKind
  /** The release number of the operating system, for diagnostic reports. */
  readonly osRelease: string
  readonly version: string
  readonly paths: DesktopPaths
  /** Whether the buttons of a window lie over its page, as on macOS in a window without a title bar. */
  readonly windowButtonsInside: boolean
  /** False on computers without a display. Users then open the page in their own browser. */
  readonly hasDisplay: boolean

  /** False if another copy runs on the same data. That copy then gets the event `second-instance`. */
  requestSingleInstance(argv: string[]): Promise<boolean>
  /** Resolves when windows can be opened. Call `requestSingleInstance` first: without it, no window can be opened. */
  whenReady(): Promise<void>
  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): Remover
  /** Asks the application to quit. Fires `before-quit`, closes the windows, and then fires `will-quit`. */
  quit(): void
  /** Ends the application without firing `before-quit` or closing its windows first, so listeners can't prevent it. */
  exit(code: number): void
  /** Keeps the process running until this work has ended, also if the application quits meanwhile. */
  finishBeforeExit(work: Promise<unknown>): void

  /** Call this before the first window opens. */
  setPageHandlers(handlers: PageHandlers): void
  createWindow(options: WindowOptions): DesktopWindow
  windows(): DesktopWindow[]

  setAboutPanel(about: AboutPanel): void
  setApplicationMenu(menu: MenuItem[]): void
  /** May reject if the system has no tray. */
  createTray(icon: string, toolTip: string): Promise<DesktopTray>
  /**
   * Resolves with the id of the item that the user chooses, or with null if the user closes the menu without a choice.
   */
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

  /** Null if the system has no login items. */
  getLoginItem(): LoginItemSettings | null
  setOpenAtLogin(openAtLogin: boolean): void
  registerUrlSchemeIfInstalled(scheme: string): boolean

  /** Opens an address with the system's default application. Rejects if there is none. */
  openExternal(url: string): Promise<void>
  /** Opens a file or folder. Resolves with an error message, or with an empty text after success. */
  openPath(path: string): Promise<string>
  showItemInFolder(path: string): void

  /**
   * Begins access to a path with a grant from an earlier dialog. Returns a function that ends the access. Throws if the
   * system refuses the grant.
   */
  startAccessingGrant(grant: string): () => void
  /**
   * Whether the application can update itself in the folder where it is. Null if the system doesn't say. On macOS, the
   * system's own updater needs the Applications folder.
   */
  canUpdateInItsFolder(): boolean | null
  /**
   * Moves the application into the Applications folder of macOS and restarts it. Returns false if that fails. Null
   * instead of a function if this build never moves itself.
   */
  readonly moveToApplicationsFolder: (() => boolean) | null
}
