import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react'
import { createPortal } from 'react-dom'
import { Check } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import { tooltipAttributes } from './TooltipLayer'
import { useDelayedNull } from './hooks/useDelayedNull'
import styles from './Menu.module.css'

export interface MenuItem {
  key: string
  label: string
  icon?: ReactNode
  onClick(): unknown
  disabled?: boolean
  hidden?: boolean
  danger?: boolean
  separatorBefore?: boolean
  /** Whether the item is ticked. If undefined, the item isn't a checkbox. */
  checked?: boolean
  tooltip?: string
}

interface MenuProps {
  isOpen: boolean
  /** The button that opens the menu, or the point of a right-click. */
  anchor: RefObject<HTMLElement | null> | { x: number; y: number }
  items: readonly MenuItem[]
  label?: string
  /** Called when the user picks an item, presses Escape or Tab, or clicks elsewhere. */
  onClose(): void
  /** Called with the picked item, after `onClose`. The default calls the item's `onClick`. */
  onChoose?(item: MenuItem): void
}

export function Menu({ isOpen, ...props }: MenuProps) {
  const shown = useDelayedNull(isOpen ? props : null, 150)
  return shown && createPortal(<MenuPanel {...shown} isLeaving={!isOpen} />, document.body)
}

function MenuPanel({
  isLeaving,
  anchor,
  items,
  label,
  onClose,
  onChoose = (item) => void item.onClick(),
}: Omit<MenuProps, 'isOpen'> & { isLeaving: boolean }) {
  const menu = useRef<HTMLDivElement>(null)
  const owner = 'current' in anchor ? anchor : null
  const x = 'x' in anchor ? anchor.x : null
  const y = 'y' in anchor ? anchor.y : null
  // The element that had the focus before the menu opened. After a right-click, this element gets the focus back.
  // Otherwise, the menu's button gets it.
  const [before] = useState(() => document.activeElement)

  /**
   * Closes the menu and gives the focus back. Not used for a click elsewhere, because the clicked element then gets the
   * focus.
   */
  const close = useCallback(() => {
    const target = owner ? owner.current : before
    if (menu.current?.contains(document.activeElement) && target instanceof HTMLElement) {
      target.focus({ preventScroll: true })
    }
    onClose()
  }, [owner, before, onClose])

  useLayoutEffect(() => {
    const element = menu.current
    if (isLeaving || !element) return
    const put = () =>
      placeMenu(
        element,
        owner?.current?.getBoundingClientRect() ?? new DOMRect(x ?? 0, y ?? 0),
        owner ? 8 : 0,
      )
    put()
    enabledItems(element)[0]?.focus({ preventScroll: true })
    window.addEventListener('resize', put)
    window.addEventListener('scroll', put, true)
    return () => {
      window.removeEventListener('resize', put)
      window.removeEventListener('scroll', put, true)
    }
  }, [isLeaving, owner, x, y])

  useEffect(() => {
    if (isLeaving) return
    const onPress = (event: MouseEvent) => {
      const isInside = (element?: HTMLElement | null) =>
        event.target instanceof Node && element?.contains(event.target)
      if (!isInside(menu.current) && !isInside(owner?.current)) onClose()
    }
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return
      // Prevents Escape from also closing a dialog below the menu.
      event.preventDefault()
      event.stopPropagation()
      close()
    }
    document.addEventListener('mousedown', onPress, true)
    document.addEventListener('keydown', onKey, true)
    return () => {
      document.removeEventListener('mousedown', onPress, true)
      document.removeEventListener('keydown', onKey, true)
    }
  }, [isLeaving, owner, onClose, close])

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    if (moveFocus(event) || event.key !== 'Tab') return
    event.preventDefault()
    close()
  }

  const choose = (item: MenuItem) => {
    // Gives the focus back before the item's action runs. If the action opens a dialog, the same element gets the focus
    // again when the dialog closes.
    close()
    onChoose(item)
  }

  return (
    <div
      ref={menu}
      role="menu"
      aria-label={label}
      className={joinClassNames(styles.menu, isLeaving && styles.leaving)}
      onKeyDown={onKeyDown}
    >
      {items
        .filter((item) => !item.hidden)
        .map((item) => (
          <button
            key={item.key}
            type="button"
            role={item.checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
            aria-checked={item.checked}
            aria-disabled={item.disabled}
            tabIndex={-1}
            className={joinClassNames(
              styles.item,
              item.danger && styles.danger,
              item.separatorBefore && styles.separated,
            )}
            onClick={item.disabled ? undefined : () => choose(item)}
            {...tooltipAttributes(item.tooltip)}
          >
            {item.icon}
            <span className={styles.label}>{item.label}</span>
            {item.checked && <Check aria-hidden />}
          </button>
        ))}
    </div>
  )
}

/** Moves the focus to another item if the user has pressed an arrow key, Home or End. Returns whether it did so. */
function moveFocus(event: KeyboardEvent<HTMLDivElement>): boolean {
  const buttons = enabledItems(event.currentTarget)
  const current = buttons.findIndex((button) => button === document.activeElement)
  const next = {
    ArrowDown: (current + 1) % buttons.length,
    ArrowUp: current <= 0 ? buttons.length - 1 : current - 1,
    Home: 0,
    End: buttons.length - 1,
  }[event.key]
  if (next === undefined) return false
  event.preventDefault()
  buttons[next]?.focus()
  return true
}

function enabledItems(menu: HTMLElement) {
  return [...menu.querySelectorAll<HTMLElement>('button:not([aria-disabled="true"])')]
}

/**
 * Puts the menu below its button, aligned with the button's right edge. After a right-click, puts the menu's corner at
 * the clicked point. Near an edge of the window, the menu opens upwards or moves inwards.
 */
function placeMenu(menu: HTMLElement, anchor: DOMRect, gap: number) {
  const { offsetWidth: width, offsetHeight: height } = menu
  const left = anchor.width ? anchor.right - width : anchor.left
  const below = anchor.bottom + gap
  const fitsBelow = below + height <= window.innerHeight - 8
  const top = fitsBelow ? below : Math.max(8, anchor.top - gap - height)
  menu.style.left = `${Math.max(8, Math.min(left, window.innerWidth - width - 8))}px`
  menu.style.top = `${top}px`
  menu.style.transformOrigin = `${anchor.width ? 'right' : 'left'} ${fitsBelow ? 'top' : 'bottom'}`
}
