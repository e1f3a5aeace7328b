import type { Desktop, MenuItem, MenuRole } from '../../platform/desktop'
import type { MenuEvent } from '../window/pushes'
import type { Host } from '../host'
import { isStoreBuild } from './storeBuild'

/** Sets the application menu, and the texts of the about panel. */
export function setMenuAndAboutPanel({
  desktop,
  pushes,
  configuration,
}: Pick<Host, 'configuration' | 'desktop' | 'pushes'>): void {
  desktop.setAboutPanel({ name: 'Orvella', version: desktop.version, website: configuration.website })
  desktop.setApplicationMenu(applicationMenuItems(desktop, (event) => pushes.toMainOrOnboardingWindow(event)))
}

/**
 * The application menu, which never changes while Orvella runs. Items with a role, such as "copy", work by themselves.
 * A click on any other item is passed to the window.
 */
export function applicationMenuItems(
  desktop: Pick<Desktop, 'platform' | 'buildKind'>,
  tell: (event: MenuEvent) => void,
): MenuItem[] {
  const isMac = desktop.platform === 'darwin'
  const settings = item('Settings...', () => tell('menu.onOpenSettings'), 'CmdOrCtrl+,')
  const updates = isStoreBuild(desktop)
    ? []
    : [item('Check for Updates...', () => tell('menu.onCheckForUpdates'))]
  const quickUpload = item('Quick Upload', () => tell('menu.onQuickUpload'), 'CmdOrCtrl+U')
  const logOut = item('Log Out', () => tell('menu.onLogOut'))

  const application: MenuItem = {
    label: 'Orvella',
    submenu: [
      ...roles('about'),
      separator,
      settings,
      ...updates,
      separator,
      ...roles('hide', 'hideOthers', 'unhide'),
      separator,
      logOut,
      ...roles('quit'),
    ],
  }
  const file: MenuItem = {
    label: 'File',
    submenu: isMac
      ? [quickUpload, separator, ...roles('close')]
      : [quickUpload, separator, settings, ...updates, logOut, separator, ...roles('quit')],
  }
  const edit: MenuItem = {
    label: 'Edit',
    submenu: [...roles('undo', 'redo'), separator, ...roles('cut', 'copy', 'paste', 'selectAll')],
  }
  const view: MenuItem = {
    label: 'View',
    submenu: [...roles('reload', 'toggleDevTools'), separator, ...roles('togglefullscreen')],
  }
  const window: MenuItem = {
    label: 'Window',
    submenu: [...roles('minimize', 'zoom'), separator, ...roles('front')],
  }
  return isMac ? [application, file, edit, view, window] : [file, edit, view]
}

const separator: MenuItem = { type: 'separator' }

const roles = (...names: MenuRole[]): MenuItem[] => names.map((role) => ({ role }))

const item = (label: string, click: () => void, accelerator?: string): MenuItem => ({
  label,
  click,
  ...(accelerator && { accelerator }),
})
