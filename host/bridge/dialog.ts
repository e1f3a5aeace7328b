import type { MenuItem } from '../../platform/desktop'
import type { ConfirmOptions } from '../../shared/bridge/dialogs'
import { getDialogIcon } from '../desktop/dialogIcon'
import type { Host } from '../host'
import type { Handlers, RequestContext } from './registry'

const MOST_MENU_ENTRIES = 20
const LONGEST_ID = 64
const LONGEST_LABEL = 80

export const dialogHandlers = ({ desktop, windows }: Host): Handlers => {
  const ownerOf = ({ page }: RequestContext) => page?.window ?? windows.mainOrOnboardingWindow()

  const withDefaults = (options: ConfirmOptions, defaults: ConfirmOptions & { buttons: string[] }) => {
    const { title, message, detail, buttons, defaultId, cancelId, type, noLink } = options
    return {
      title: title ?? 'Orvella',
      message: message ?? '',
      detail,
      buttons: buttons ?? defaults.buttons,
      defaultId: defaultId ?? defaults.defaultId,
      cancelId: cancelId ?? 0,
      type: type ?? defaults.type,
      noLink: noLink ?? true,
      icon: getDialogIcon(desktop),
    }
  }

  return {
    'dialog.confirm': async (context, options = {}) => {
      const box = withDefaults(options, { buttons: ['Cancel', 'OK'], defaultId: 1, type: 'question' })
      const { response } = await desktop.showMessageBox(box, ownerOf(context))
      return response !== box.cancelId
    },

    'dialog.message': (context, options = {}) => {
      const box = withDefaults(options, { buttons: ['OK'], defaultId: 0, type: 'info' })
      return desktop.showMessageBox(box, options.attachToWindow === false ? null : ownerOf(context))
    },

    'contextMenu.show': async ({ page }, items) => {
      const menu = validMenuItems(items)
      if (!page || menu.length === 0) return null
      const { window } = page
      return new Promise((resolve) => {
        const stopWatching = window.on('closed', () => settle(null))
        const settle = (choice: string | null) => {
          stopWatching()
          resolve(choice)
        }
        desktop.showContextMenu(menu, window).then(settle, () => settle(null))
      })
    },
  }
}

/**
 * Returns the menu entries that are valid. Leaves out entries whose id or label is missing or too long, and all entries
 * after the first `MOST_MENU_ENTRIES`.
 */
function validMenuItems(items: unknown): MenuItem[] {
  if (!Array.isArray(items)) return []
  return items.slice(0, MOST_MENU_ENTRIES).flatMap((item: Partial<MenuItem> | null): MenuItem[] => {
    if (item?.type === 'separator') return [{ type: 'separator' }]
    const { id, label, enabled } = item ?? {}
    if (!isTextUpTo(LONGEST_ID, id) || !isTextUpTo(LONGEST_LABEL, label)) return []
    return [{ id, label, enabled: enabled !== false }]
  })
}

const isTextUpTo = (length: number, value: unknown): value is string =>
  typeof value === 'string' && value.length <= length
