/*
 * Draws a menu with nested submenus inside one modal dialog and reports the chosen key, or null.
 * Every list, at whatever depth, comes from the same recursive function and is a direct child of
 * the dialog, so key presses in a submenu don't reach its parent list. A choice at any depth goes
 * through one shared callback, which closes the dialog before it reports. The focus marks the
 * current item for both pointer and keyboard.
 */
import { createElement, createIconFromSvgPath } from './element'
import type { DrawnItem } from './messages'
import { openModal } from './modal'

const CHECK = 'M5 12.5l4.5 4.5L19 7.5'
const MORE = 'M9 6l6 6-6 6'
const POWER = 'M12 3.5v8M7 6.5a8 8 0 1 0 10 0'
/**
 * The pixels that stay free between a menu and the window's edges.
 */
const MARGIN = 8

export interface Place {
  x: number
  y: number
}

/**
 * Opens a menu. `onChosen` gets the key of the chosen item, or null if the user closes the menu without a choice.
 * Returns a function that closes the menu.
 */
export function drawMenu(
  items: DrawnItem[],
  place: Place,
  onChosen: (key: string | null) => void,
): () => void {
  const dialog = createElement('dialog', { className: 'menus', attributes: { 'aria-label': 'Menu' } })
  let close = () => {}
  const settle = (key: string | null) => {
    close()
    onChosen(key)
  }
  close = openModal(dialog, () => settle(null))
  // The target is the dialog itself only if the press lands outside the lists, since presses on
  // items and separators have those as their target.
  dialog.addEventListener('mousedown', (event) => {
    if (event.target === dialog) settle(null)
  })
  dialog.addEventListener('contextmenu', (event) => event.preventDefault())
  openList(dialog, items, { left: place.x, right: place.x, top: place.y }, settle)
  return close
}

/**
 * Adds one list to the dialog and returns a function that removes it together with its open
 * submenus. Only submenus get `onLeave`, so the left arrow does nothing in the outermost list.
 */
function openList(
  dialog: HTMLDialogElement,
  items: DrawnItem[],
  beside: { left: number; right: number; top: number },
  settle: (key: string) => void,
  onLeave?: () => void,
): () => void {
  let closeSubmenu = () => {}
  const list = createElement('div', { className: 'menu', attributes: { role: 'menu' } })
  const openSubmenu = (button: HTMLButtonElement, item: DrawnItem, focus: boolean) => {
    // A list has at most one open submenu, so the previous one goes first.
    closeSubmenu()
    const { left, right, top } = button.getBoundingClientRect()
    const close = openList(dialog, item.submenu!, { left, right, top: top - 5 }, settle, () => {
      closeSubmenu()
      button.focus()
    })
    button.setAttribute('aria-expanded', 'true')
    // Replaces itself by an empty function once it has run, so that further calls do nothing.
    closeSubmenu = () => {
      button.setAttribute('aria-expanded', 'false')
      close()
      closeSubmenu = () => {}
    }
    // Opening a list focuses its first item. If the pointer only passes over the button, the focus
    // has to come back here.
    if (!focus) button.focus()
  }

  for (const item of items) {
    if (item.type === 'separator') {
      list.append(createElement('hr'))
      continue
    }
    const button = createItemButton(item)
    button.addEventListener('pointerenter', () => {
      if (item.submenu && !button.disabled) openSubmenu(button, item, false)
      else {
        closeSubmenu()
        button.focus()
      }
    })
    button.addEventListener('click', () => {
      if (item.submenu) openSubmenu(button, item, true)
      else settle(item.key)
    })
    button.addEventListener('keydown', (event) => {
      if (event.key === 'ArrowRight' && item.submenu) openSubmenu(button, item, true)
    })
    list.append(button)
  }

  list.addEventListener('keydown', (event) => {
    if (event.key === 'ArrowLeft' && onLeave) {
      event.stopPropagation()
      onLeave()
    } else if (moveFocus(list, event.key)) {
      event.preventDefault()
      event.stopPropagation()
    }
  })
  // The list must be in the document first, because a detached element has no size to measure and
  // can't take the focus.
  dialog.append(list)
  placeBeside(list, beside)
  enabledItems(list)[0]?.focus()
  return () => {
    closeSubmenu()
    list.remove()
  }
}

function createItemButton({
  type,
  label,
  enabled,
  checked,
  accelerator,
  submenu,
}: DrawnItem): HTMLButtonElement {
  const isCheckbox = type === 'checkbox'
  // An item without `enabled` can be chosen, as only an explicit false disables it.
  return createElement(
    'button',
    {
      disabled: enabled === false,
      attributes: {
        role: isCheckbox ? 'menuitemcheckbox' : 'menuitem',
        'aria-checked': isCheckbox ? String(checked === true) : undefined,
        'aria-haspopup': submenu && 'menu',
      },
    },
    createElement('span', { className: 'mark' }, checked && createIconFromSvgPath(CHECK)),
    createElement('span', { className: 'label' }, ...labelParts(label ?? '')),
    accelerator && createElement('span', { className: 'keys' }, shortcutLabel(accelerator)),
    submenu && createIconFromSvgPath(MORE),
  )
}

/** Draws the symbol "⏻" as an icon, because the usual fonts of Linux don't have it. */
const labelParts = (label: string) =>
  label.startsWith('⏻') ? [createIconFromSvgPath(POWER), label.slice(1)] : [label]

const enabledItems = (list: HTMLElement) => [
  ...list.querySelectorAll<HTMLButtonElement>('button:not(:disabled)'),
]

/**
 * Moves the focus for a key and returns whether it found an item. If no item has the focus, `now`
 * is -1, so the down arrow goes to the first item and the up arrow to the last.
 */
function moveFocus(list: HTMLElement, key: string): boolean {
  const items = enabledItems(list)
  const now = items.findIndex((item) => item.matches(':focus'))
  const next = () => {
    if (key === 'ArrowDown') return items[(now + 1) % items.length]
    if (key === 'ArrowUp') return items.at(now <= 0 ? -1 : now - 1)
    if (key === 'Home') return items[0]
    if (key === 'End') return items.at(-1)
    // Keys with longer names, such as Enter, and the space bar are left to the button.
    if (key.length !== 1 || key === ' ') return undefined
    const begins = (item: HTMLElement) =>
      item.querySelector('.label')!.textContent!.toLowerCase().startsWith(key.toLowerCase())
    // Searches from the item after the current one and wraps around. With five items and the focus
    // on 2, the order is 3, 4, 0, 1, 2, so pressing a letter repeatedly cycles through its
    // matches.
    return [...items.slice(now + 1), ...items.slice(0, now + 1)].find(begins)
  }
  const target = next()
  target?.focus()
  return target !== undefined
}

/** Places a menu to the right of `beside`, or to the left if there isn't enough room. */
function placeBeside(list: HTMLElement, beside: { left: number; right: number; top: number }): void {
  const { width, height } = list.getBoundingClientRect()
  const fitsRight = beside.right + width + MARGIN <= innerWidth
  const left = fitsRight ? beside.right : beside.left - width
  list.style.left = `${Math.max(MARGIN, left)}px`
  // In a window 600 high, a menu of 300 that should start at 400 moves up to 292. If it is taller
  // than the window, its top stays visible at the margin.
  list.style.top = `${Math.max(MARGIN, Math.min(beside.top, innerHeight - height - MARGIN))}px`
}

export const isMac = navigator.platform.startsWith('Mac')

/**
 * Turns "CmdOrCtrl+Shift+S" into "⌘⇧S" on a Mac and "Ctrl+Shift+S" elsewhere.
 */
export function shortcutLabel(accelerator: string): string {
  if (!isMac) return accelerator.replace('CmdOrCtrl', 'Ctrl')
  return accelerator.replace('CmdOrCtrl+', '⌘').replace('Shift+', '⇧').replace('Alt+', '⌥')
}
