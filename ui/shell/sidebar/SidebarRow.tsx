import type { ComponentProps, ReactNode } from 'react'
import type { Location } from 'react-router'
import { classes } from '../../parts/classes'
import { tooltipWhenCut } from '../../parts/Tooltip'
import { useGo, usePlace } from '../../window/place'
import styles from './SidebarRow.module.css'

interface SidebarRowProps extends Omit<ComponentProps<'button'>, 'name' | 'children'> {
  icon?: ReactNode
  name: string
  /** At the end of the row: marks and counts. */
  marks?: ReactNode
  hint?: string
  /** For what isn't there yet: the row says how to get it. */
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
      {...tooltipWhenCut(name, hint)}
      {...rest}
      className={classes(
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

interface SidebarLinkProps extends SidebarRowProps {
  to: string
  state?: Record<string, unknown>
  /** Where the row counts as the place where the window is; else on its own screen and those below it. */
  isAt?(location: Location): boolean
}

/** A button to the keyboard, so that Space opens it too; a link to whoever hears it. */
export function SidebarLink({ to, state, isAt = isBelow(to), ...row }: SidebarLinkProps) {
  const go = useGo()
  const isActive = usePlace(isAt)
  return (
    <SidebarRow
      role="link"
      aria-current={isActive ? 'page' : undefined}
      {...row}
      onClick={() => go(to, { state })}
    />
  )
}

export const isBelow =
  (path: string) =>
  ({ pathname }: Location) =>
    pathname === path || pathname.startsWith(`${path}/`)
