import type { ComponentProps, ReactNode } from 'react'
import type { Location } from 'react-router'
import { joinClassNames } from '../../parts/joinClassNames'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { useGo, useLocationPart } from '../../window/history/navigation'
import styles from './SidebarRow.module.css'

interface SidebarRowProps extends Omit<ComponentProps<'button'>, 'name' | 'children'> {
  icon?: ReactNode
  name: string
  /** Marks and counts at the end of the row. */
  marks?: ReactNode
  hint?: string
  /** True for a row that isn't an entry of the list, but only offers an action, such as "Add a TV...". */
  isPlaceholder?: boolean
  isConnected?: boolean
  isNested?: boolean
}

export function SidebarRow({
  icon,
  name,
  marks,
  hint,
  isPlaceholder,
  isConnected,
  isNested,
  className,
  ...rest
}: SidebarRowProps) {
  return (
    <button
      type="button"
      {...nameTooltipAttributes(name, hint)}
      {...rest}
      className={joinClassNames(
        styles.row,
        isPlaceholder && styles.placeholder,
        isConnected && styles.connected,
        isNested && styles.nested,
        className,
      )}
    >
      {icon && (
        <span className={styles.icon} aria-hidden>
          {icon}
        </span>
      )}
      <span className={styles.name}>{name}</span>
      {marks}
    </button>
  )
}

interface SidebarLinkProps extends Omit<SidebarRowProps, 'onClick'> {
  to: string
  state?: Record<string, unknown>
  /**
   * Returns whether the row is marked as current while the window is at `location`. If this function is missing, the
   * row is marked at the path `to` and at all paths below it.
   */
  isAt?(location: Location): boolean
}

/** A button with the role of a link: screen readers announce a link, and the space bar works too. */
export function SidebarLink({
  to,
  state,
  isAt = (location) => isAtOrBelow(to, location),
  ...row
}: SidebarLinkProps) {
  const go = useGo()
  const isActive = useLocationPart(isAt)
  return (
    <SidebarRow
      role="link"
      aria-current={isActive ? 'page' : undefined}
      {...row}
      onClick={() => go(to, { state })}
    />
  )
}

export const isAtOrBelow = (path: string, { pathname }: Location): boolean =>
  pathname === path || pathname.startsWith(`${path}/`)
