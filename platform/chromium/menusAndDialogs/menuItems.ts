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
  // Removes separators that no longer separate two items, because the items beside them were left out.
  const isItem = ({ type }: DrawnItem) => type !== 'separator'
  return drawn.filter((item, i) => {
    const next = drawn[i + 1]
    return isItem(item) || (drawn.slice(0, i).some(isItem) && next !== undefined && isItem(next))
  })
}

export function findItem(menu: MenuItem[], key: string): MenuItem | undefined {
  const [first, ...rest] = key.split('.')
  const item = menu[Number(first)]
  return rest.length === 0 ? item : findItem(item?.submenu ?? [], rest.join('.'))
}
