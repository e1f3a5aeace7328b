import { readSync, writeSync } from 'node:fs'
import type { DrawnItem } from '../overlay/messages'
import {
  iconDataSize,
  letWindowComeToFront,
  OpenProcess,
  Shell_NotifyIconW,
  toWindowProcedure,
  user32,
} from '../../system/windowsFunctions'
import { withoutControlCharacters } from './withoutControlCharacters'

// The program that shows the tray icon on Windows. `WindowsTrayIcon` starts it. When the user clicks on the icon, it
// asks Orvella for the menu, shows it, and tells Orvella which item the user has chosen.

const NIM_ADD = 0
const NIM_DELETE = 2
const NIM_SETVERSION = 4
const NIF_MESSAGE_ICON_TIP = 1 | 2 | 4 | 0x80
const SIZE_OF_MSG = 48
const PM_REMOVE = 1
const WM_NULL = 0
const WM_APP = 0x8000
/** WM_CONTEXTMENU, NIN_SELECT and NIN_KEYSELECT: a click with any button, or a key. */
const CLICKS = [0x7b, 0x400, 0x401]
const MF_GRAYED = 1
const MF_POPUP = 0x10
const MF_SEPARATOR = 0x800
/** The menu opens above the pointer, so that a second click doesn't choose an item. */
const TPM_BOTTOMALIGN_NONOTIFY_RETURNCMD = 0x20 | 0x80 | 0x100
const IMAGE_ICON = 1
const LR_LOADFROMFILE = 0x10
const SM_CXSMICON = 49
const GWLP_WNDPROC = -4
const PER_MONITOR_AWARE_V2 = -4
const SYNCHRONIZE = 0x100000
const QS_ALLINPUT = 0x4ff
const MWMO_INPUTAVAILABLE = 4
const WAIT_MESSAGE = 1
const WAIT_TIMEOUT = 258
const INFINITE = 0xffffffff

const TRY_AGAIN_MS = 10_000

const [iconFile, toolTip] = process.argv.slice(2)
const orvella = OpenProcess(SYNCHRONIZE, 0, process.ppid)

// Without this call, Windows would draw the icon and the menu for a low resolution, and enlarge them.
user32.SetProcessDpiAwarenessContext(PER_MONITOR_AWARE_V2)
const iconSize = user32.GetSystemMetrics(SM_CXSMICON)

/** Where the user has clicked on the icon. */
let clickedAt: { x: number; y: number } | null = null
let isShown = false

// An invisible window, which gets the messages about the icon. It needs no window class of its own.
const window = user32.CreateWindowExW(0, 'STATIC', 'Orvella', 0, 0, 0, 0, 0, null, null, null, null)
const taskbarCreated = user32.RegisterWindowMessageW('TaskbarCreated')
const windowProcedure = toWindowProcedure((_, message, wParam, lParam) => {
  if (message === WM_APP && CLICKS.includes(lParam & 0xffff))
    // Coordinates are negative on a screen to the left of the main one.
    clickedAt = { x: (wParam << 16) >> 16, y: wParam >> 16 }
  if (message === taskbarCreated) isShown = false
  return user32.DefWindowProcW(window, message, wParam, lParam)
})
user32.SetWindowLongPtrW(window, GWLP_WNDPROC, windowProcedure)

const icon = {
  cbSize: iconDataSize,
  hWnd: window,
  uFlags: NIF_MESSAGE_ICON_TIP,
  uCallbackMessage: WM_APP,
  hIcon: user32.LoadImageW(null, iconFile, IMAGE_ICON, iconSize, iconSize, LR_LOADFROMFILE),
  szTip: toolTip,
  uVersion: 4,
}

/** Returns false if there is no taskbar yet, or if it is too busy. */
function showIcon(): boolean {
  // Windows can announce a new taskbar that still has the icon. Adding it again would fail.
  Shell_NotifyIconW(NIM_DELETE, icon)
  return Shell_NotifyIconW(NIM_ADD, icon) !== 0 && Shell_NotifyIconW(NIM_SETVERSION, icon) !== 0
}

/** Waits for a message to the window. Returns false if Orvella has ended. */
function waitForMessage(): boolean {
  const timeout = isShown ? INFINITE : TRY_AGAIN_MS
  const reason = user32.MsgWaitForMultipleObjectsEx(1, [orvella], timeout, QS_ALLINPUT, MWMO_INPUTAVAILABLE)
  return reason === WAIT_MESSAGE || reason === WAIT_TIMEOUT
}

function askForMenu(): DrawnItem[] {
  writeSync(1, 'menu\n')
  const parts: Buffer[] = []
  while (parts.at(-1)?.at(-1) !== '\n'.charCodeAt(0)) {
    const part = Buffer.alloc(65_536)
    const length = readSync(0, part)
    if (length === 0) return []
    parts.push(part.subarray(0, length))
  }
  return JSON.parse(Buffer.concat(parts).toString()) as DrawnItem[]
}

/**
 * Creates a menu, and adds the key of each item to `keys`. An item's id in the menu is the position of its key in this
 * list, counted from 1.
 */
function createMenu(items: DrawnItem[], keys: string[]): unknown {
  const menu = user32.CreatePopupMenu()
  for (const { key, type, label = '', enabled, submenu } of items) {
    // A single "&" would mark an access key.
    const text = withoutControlCharacters(label).replaceAll('&', '&&')
    const state = enabled === false ? MF_GRAYED : 0
    if (type === 'separator') user32.AppendMenuW(menu, MF_SEPARATOR, 0, null)
    else if (submenu) user32.AppendMenuW(menu, MF_POPUP | state, createMenu(submenu, keys), text)
    else user32.AppendMenuW(menu, state, keys.push(key), text)
  }
  return menu
}

function openMenu({ x, y }: { x: number; y: number }): void {
  const keys: string[] = []
  const menu = createMenu(askForMenu(), keys)
  // Without this call, the menu would stay open when the user clicks elsewhere.
  user32.SetForegroundWindow(window)
  const id = Number(user32.TrackPopupMenuEx(menu, TPM_BOTTOMALIGN_NONOTIFY_RETURNCMD, x, y, window, null))
  // Without another message, Windows may close the next menu at once.
  user32.PostMessageW(window, WM_NULL, 0, 0)
  user32.DestroyMenu(menu)
  letWindowComeToFront()
  if (id > 0) writeSync(1, `${keys[id - 1]}\n`)
}

try {
  const message = Buffer.alloc(SIZE_OF_MSG)
  do {
    while (user32.PeekMessageW(message, null, 0, 0, PM_REMOVE)) user32.DispatchMessageW(message)
    if (!isShown) isShown = showIcon()
    if (clickedAt) openMenu(clickedAt)
    clickedAt = null
  } while (waitForMessage())
} finally {
  Shell_NotifyIconW(NIM_DELETE, icon)
}
