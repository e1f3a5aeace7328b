import type { MenuItem, MenuRole } from '../../desktop'
import type { DrawnItem } from './overlay/messages'

const ROLES: Partial<Record<MenuRole, { label: string; accelerator?: string }>> = {
  undo: { label: 'Undo', accelerator: 'CmdOrCtrl+Z' },
  redo: { label: 'Redo', accelerator: 'CmdOrCtrl+Shift+Z' },
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X' },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C' },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V' },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A' },
  delete: { label: 'Delete' },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R' },
  forceReload: { label: 'Force Reload', accelerator: 'CmdOrCtrl+Shift+R' },
  toggleDevTools: { label: 'Developer Tools', accelerator: 'CmdOrCtrl+Shift+I' },
  togglefullscreen: { label: 'Full Screen', accelerator: 'F11' },
  minimize: { label: 'Minimize' },
  zoom: { label: 'Zoom' },
  close: { label: 'Close Window', accelerator: 'CmdOrCtrl+W' },
  quit: { label: 'Quit', accelerator: 'CmdOrCtrl+Q' },
  about: { label: 'About Orvella' },
}

/**
 * Converts a menu to plain data, which the overlay in the page can draw. `itemAt` finds an item by its key. Items with a role
 * that doesn't work in a browser's window are left out.
 */
export function drawMenu(menu: MenuItem[], prefix = ''): DrawnItem[] {
  const drawn = menu.flatMap((item, index): DrawnItem[] => {
    const role = item.role && ROLES[item.role]
    if (item.role && !role) return []
    return [
      {
        key: `${prefix}${index}`,
        type: item.type,
        label: item.label ?? role?.label,
        enabled: item.enabled,
        checked: item.checked,
        accelerator: item.accelerator ?? role?.accelerator,
        submenu: item.submenu && drawMenu(item.submenu, `${prefix}${index}.`),
      },
    ]
  })
  // Two separators may follow each other when the items between them were left out.
  return drawn.filter(({ type }, i) => type !== 'separator' || drawn[i - 1]?.type !== 'separator')
}

export function itemAt(menu: MenuItem[], key: string): MenuItem | undefined {
  const [first, ...rest] = key.split('.')
  const item = menu[Number(first)]
  return rest.length === 0 ? item : itemAt(item?.submenu ?? [], rest.join('.'))
}
