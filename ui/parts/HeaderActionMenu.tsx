import { useRef, useState } from 'react'
import { CircleCheck, Menu as MenuGlyph } from 'lucide-react'
import toast from 'react-hot-toast'
import { joinClassNames } from './joinClassNames'
import { Menu, type MenuItem } from './Menu'
import { tooltipAttributes } from './TooltipLayer'
import styles from './HeaderActionMenu.module.css'

interface HeaderActionMenuProps {
  /** What the button shows: only the menu icon, or also the number of selected pictures. */
  triggerMode?: 'icon' | 'selection'
  count?: number
  triggerTooltip?: string
  /** A small number on the button, for example how many view options are active. */
  badge?: number
  items: ReadonlyArray<MenuItem | null | undefined | false>
  className?: string
}

/**
 * A button that opens a menu with the actions of a screen. Renders nothing if no action is visible. If an action
 * throws, the user sees an error message.
 */
export function HeaderActionMenu({
  triggerMode = 'icon',
  count = 0,
  triggerTooltip,
  badge = 0,
  items,
  className,
}: HeaderActionMenuProps) {
  const [isOpen, setOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const visible = items.filter((item) => Boolean(item && !item.hidden)) as MenuItem[]
  if (visible.length === 0) return null

  return (
    <div className={joinClassNames(styles.holder, className)}>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-label={triggerTooltip ?? (triggerMode === 'icon' ? 'Actions' : undefined)}
        className={styles.trigger}
        onClick={() => setOpen(!isOpen)}
        {...tooltipAttributes(isOpen ? undefined : triggerTooltip)}
      >
        {triggerMode === 'selection' && (
          <>
            <CircleCheck aria-hidden />
            {count} Selected
          </>
        )}
        <MenuGlyph aria-hidden />
        {badge > 0 && <span className={styles.badge}>{badge}</span>}
      </button>
      <Menu
        isOpen={isOpen}
        anchor={trigger}
        items={visible}
        label={triggerTooltip}
        onClose={() => setOpen(false)}
        onChoose={(item) => void runOrShowError(item)}
      />
    </div>
  )
}

async function runOrShowError(item: MenuItem) {
  try {
    await item.onClick()
  } catch (error) {
    console.error(`[HeaderActionMenu] Action "${item.key || item.label}" failed:`, error)
    toast.error("Couldn't complete that action")
  }
}
