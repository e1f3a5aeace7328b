import type { MenuItem } from '../../desktop'
import { ROLES } from './menuRoles'
import type { DrawnItem } from './overlay/messages'

/**
 * Converts a menu to plain data, which the overlay in the page can draw. `findItem` finds the original item by the
 * drawn item's key. Items with a role that doesn't work in a browser's window are left out.
 */
export function toDrawnItems(menu: MenuItem[], prefix = ''): DrawnItem[] {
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
        submenu: item.submenu && toDrawnItems(item.submenu, `${prefix}${index}.`),
      },
    ]
  })
  // If all items between two separators were left out, only one of the separators is kept.
  return drawn.filter(({ type }, i) => type !== 'separator' || drawn[i - 1]?.type !== 'separator')
}

export function findItem(menu: MenuItem[], key: string): MenuItem | undefined {
  const [first, ...rest] = key.split('.')
  const item = menu[Number(first)]
  return rest.length === 0 ? item : findItem(item?.submenu ?? [], rest.join('.'))
}
