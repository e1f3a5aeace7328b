import { createRequire } from 'node:module'

/** The part of the package koffi that this file needs to call functions of Windows. */
interface Koffi {
  load(library: string): { func(declaration: string): WindowsFunction }
  struct(name: string, members: Record<string, string>): { size: number }
  proto(declaration: string): unknown
  register(callback: WindowProcedure, type: string): unknown
}

type WindowsFunction = (...args: unknown[]) => unknown
type WindowProcedure = (window: unknown, message: number, wParam: number, lParam: number) => unknown

// Loads koffi from its package for Windows, which is only installed there. The package `koffi` would be installed on
// all systems.
const koffi = createRequire(import.meta.url)(`@koromix/koffi-win32-${process.arch}`) as Koffi

/** The declarations have no names: "int (void *window)" stands for "int SetForegroundWindow(void *window)". */
function loadFunctions<Name extends string>(library: string, declarations: Record<Name, string>) {
  const loaded = koffi.load(library)
  const functions = Object.entries<string>(declarations).map(([name, declaration]) => [
    name,
    loaded.func(declaration.replace('(', `${name}(`)),
  ])
  return Object.fromEntries(functions) as Record<Name, WindowsFunction>
}

const { size } = koffi.struct('NOTIFYICONDATAW', {
  cbSize: 'uint',
  hWnd: 'void *',
  uID: 'uint',
  uFlags: 'uint',
  uCallbackMessage: 'uint',
  hIcon: 'void *',
  szTip: 'char16 [128]',
  dwState: 'uint',
  dwStateMask: 'uint',
  szInfo: 'char16 [256]',
  uVersion: 'uint',
  szInfoTitle: 'char16 [64]',
  dwInfoFlags: 'uint',
  guidItem: 'uint [4]',
  hBalloonIcon: 'void *',
})
export const iconDataSize = size

koffi.proto('intptr WindowProcedure(void *window, uint message, uintptr wParam, intptr lParam)')
export const toWindowProcedure = (callback: WindowProcedure) => koffi.register(callback, 'WindowProcedure *')

export const { OpenProcess } = loadFunctions('kernel32.dll', {
  OpenProcess: 'void *(uint access, int inherit, uint id)',
})

export const { Shell_NotifyIconW } = loadFunctions('shell32.dll', {
  Shell_NotifyIconW: 'int (uint message, NOTIFYICONDATAW *data)',
})

export const user32 = loadFunctions('user32.dll', {
  AllowSetForegroundWindow: 'int (uint process)',
  AppendMenuW: 'int (void *menu, uint flags, uintptr idOrSubmenu, str16 text)',
  CreatePopupMenu: 'void *()',
  CreateWindowExW:
    'void *(uint exStyle, str16 class, str16 name, uint style, int x, int y, int width, int height, void *parent, void *menu, void *module, void *data)',
  DefWindowProcW: 'intptr (void *window, uint message, uintptr wParam, intptr lParam)',
  DestroyMenu: 'int (void *menu)',
  DispatchMessageW: 'intptr (void *message)',
  GetSystemMetrics: 'int (int index)',
  LoadImageW: 'void *(void *module, str16 name, uint type, int width, int height, uint flags)',
  MsgWaitForMultipleObjectsEx: 'uint (uint count, void **handles, uint timeout, uint wakeMask, uint flags)',
  PeekMessageW: 'int (void *message, void *window, uint first, uint last, uint flags)',
  PostMessageW: 'int (void *window, uint message, uintptr wParam, intptr lParam)',
  RegisterWindowMessageW: 'uint (str16 name)',
  SetForegroundWindow: 'int (void *window)',
  SetProcessDpiAwarenessContext: 'int (intptr context)',
  SetWindowLongPtrW: 'intptr (void *window, int index, void *value)',
  TrackPopupMenuEx: 'int (void *menu, uint flags, int x, int y, void *window, void *options)',
})

const ASFW_ANY = 0xffffffff

/**
 * Lets Orvella bring its window to the front. Windows only allows this if the user has just used Orvella or a program
 * that calls this function. If Windows refuses, the window stays behind others, and only its button in the taskbar
 * flashes.
 */
export const letWindowComeToFront = () => user32.AllowSetForegroundWindow(ASFW_ANY)
