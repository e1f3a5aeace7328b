/*
 * Draws a full button row with an optional icon, a title and an arrow.
 */
import type { ComponentProps, ReactNode } from 'react'
import { ChevronRight } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import styles from './ActionRow.module.css'

/**
 * Replaces the button's optional `title` attribute, a browser tooltip, with a required visible
 * text.
 */
interface ActionRowProps extends Omit<ComponentProps<'button'>, 'title'> {
  title: string
  icon?: ReactNode
  danger?: boolean
}

/** A row that opens another screen or a dialog when the user clicks it. */
export function ActionRow({ title, icon, danger, className, ...rest }: ActionRowProps) {
  // `className` is merged after the spread, so a caller's class adds to the row's own styles.
  return (
    <button
      type="button"
      {...rest}
      className={joinClassNames(styles.row, danger && styles.danger, className)}
    >
      {icon}
      <span className={styles.title}>{title}</span>
      <ChevronRight aria-hidden className={styles.chevron} />
    </button>
  )
}
