/*
 * Gives standard menu items their label, shortcut and action by role. When a menu is drawn, the
 * label and the accelerator fill in for what the item itself lacks, and when the user chooses the
 * item, `run` gets the window and the application. A role without an entry is left out of drawn
 * menus.
 */
import type { MenuRole } from '../../desktop'
import type { ChromiumWindow } from '../windows/window'

/** The actions of menu items that affect the whole application. */
export interface Application {
  /**
   * The roles below take this function and `showAbout` out of the object before calling them, so
   * an implementation can't rely on `this`.
   */
  quit(): void
  showAbout(window: ChromiumWindow): void
}

/**
 * Without an `accelerator`, the item shows a shortcut only if the menu item brings its own.
 */
interface Role {
  label: string
  accelerator?: string
  run(window: ChromiumWindow, application: Application): void
}

const createEditAction = (command: string): Role['run'] => {
  return (window) => window.runEditCommand(command)
}

/** The standard menu items, such as "Copy". Roles that don't work in a browser's window are missing. */
export const ROLES: Partial<Record<MenuRole, Role>> = {
  undo: { label: 'Undo', accelerator: 'CmdOrCtrl+Z', run: createEditAction('undo') },
  redo: { label: 'Redo', accelerator: 'CmdOrCtrl+Shift+Z', run: createEditAction('redo') },
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X', run: createEditAction('cut') },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C', run: createEditAction('copy') },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', run: createEditAction('paste') },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A', run: createEditAction('selectAll') },
  delete: { label: 'Delete', run: createEditAction('delete') },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R', run: (window) => window.reloadUnlessBusy() },
  forceReload: {
    label: 'Force Reload',
    accelerator: 'CmdOrCtrl+Shift+R',
    run: (window) => window.reload(),
  },
  toggleDevTools: {
    label: 'Developer Tools',
    accelerator: 'CmdOrCtrl+Shift+I',
    run: (window) => window.openDevTools(),
  },
  togglefullscreen: {
    label: 'Full Screen',
    accelerator: 'F11',
    run: (window) => window.toggleFullScreen(),
  },
  minimize: { label: 'Minimize', run: (window) => window.minimize() },
  zoom: {
    label: 'Zoom',
    // Reads the window's state at the moment of the choice, so one item works in both directions.
    run: (window) => (window.maximized ? window.unmaximize() : window.maximize()),
  },
  close: {
    label: 'Close Window',
    accelerator: 'CmdOrCtrl+W',
    run: (window) => window.closeOrMinimizeIfBusy(),
  },
  quit: { label: 'Quit', accelerator: 'CmdOrCtrl+Q', run: (_window, { quit }) => quit() },
  about: { label: 'About Orvella', run: (window, { showAbout }) => showAbout(window) },
}
