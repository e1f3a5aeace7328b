import type { MenuItem } from '../../desktop'
import { ROLES } from './menuRoles'
import type { DrawnItem } from './overlay/messages'

/**
 * Converts a menu to plain data, which the overlay in the page can draw. `findItemByIndexPath` finds the original
 * item by the drawn item's key. Items with a role that doesn't work in a browser's window are left out.
 */
export function toDrawnItems(menu: MenuItem[], keyPrefix = ''): DrawnItem[] {
  const drawn = menu.flatMap((item, index): DrawnItem[] => {
    const role = item.role && ROLES[item.role]
    if (item.role && !role) return []
    return [
      {
        key: `${keyPrefix}${index}`,
        type: item.type,
        label: item.label ?? role?.label,
        enabled: item.enabled,
        checked: item.checked,
        accelerator: item.accelerator ?? role?.accelerator,
        submenu: item.submenu && toDrawnItems(item.submenu, `${keyPrefix}${index}.`),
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

/** Finds an item by its place: "5.1" is the second item in the submenu of the sixth item. */
export function findItemByIndexPath(menu: MenuItem[], indexPath: string): MenuItem | undefined {
  const [first, ...rest] = indexPath.split('.')
  const item = menu[Number(first)]
  return rest.length === 0 ? item : findItemByIndexPath(item?.submenu ?? [], rest.join('.'))
}
