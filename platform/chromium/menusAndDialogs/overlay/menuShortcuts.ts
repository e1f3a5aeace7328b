import { isMac } from './menu'
import type { DrawnItem } from './messages'

/**
 * The browser's keyboard shortcuts that are turned off, such as those for printing and saving the page. F1 would open
 * the browser's help, F3 its search, and F7 a question about its text cursor.
 */
const BROWSER_KEYS = [
  ...['n', 't', 'p', 's', 'o', 'j', 'd', 'g', 'f', 'u'].map((key) => `CmdOrCtrl+${key}`),
  // Opens the browser's history. On a Mac, ⌘H hides the application instead, which must keep working.
  ...(isMac ? [] : ['CmdOrCtrl+h']),
  ...['F1', 'F3', 'F7'],
]

/** Calls `choose` with the key of a menu item when the user presses the item's keyboard shortcut. */
export function handleMenuAndBlockBrowserShortcuts(
  getMenu: () => DrawnItem[],
  choose: (key: string) => void,
): void {
  addEventListener(
    'keydown',
    (event) => {
      const item = allItems(getMenu()).find(
        ({ accelerator }) => accelerator && matchesAccelerator(event, accelerator),
      )
      // The browser itself handles shortcuts for editing text, such as Ctrl+C.
      const isEditing = item?.accelerator && /^CmdOrCtrl\+(Shift\+)?[ZXCVA]$/.test(item.accelerator)
      if (item && !isEditing) {
        event.preventDefault()
        choose(item.key)
      } else if (BROWSER_KEYS.some((key) => matchesAccelerator(event, key))) {
        event.preventDefault()
      }
    },
    // Runs after the listeners of the page's elements. They can stop the event if the page uses the same key.
    { capture: false },
  )
}

const allItems = (items: DrawnItem[]): DrawnItem[] =>
  items.flatMap((item) => [item, ...allItems(item.submenu ?? [])])

/** Whether a key press matches a menu item's accelerator, such as "CmdOrCtrl+Shift+I". */
export function matchesAccelerator(event: KeyboardEvent, accelerator: string): boolean {
  const parts = accelerator.toLowerCase().split('+')
  const key = accelerator.endsWith('+') ? '+' : parts.at(-1)!
  // On a keyboard for another script, such as Arabic, `event.key` is a letter of that script. As the browser does for
  // its own shortcuts, this then compares the code of the Latin letter.
  const letterCode = /^[a-z]$/.test(key) ? key.toUpperCase().charCodeAt(0) : null
  const command = parts.includes('cmdorctrl')
  return (
    (event.key.toLowerCase() === key || event.keyCode === letterCode) &&
    event.ctrlKey === (command && !isMac) &&
    event.metaKey === (command && isMac) &&
    event.shiftKey === parts.includes('shift') &&
    event.altKey === parts.includes('alt')
  )
}
