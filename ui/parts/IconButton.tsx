import type { ComponentProps, ReactNode } from 'react'
import { classes } from './classes'
import { tooltip } from './Tooltip'
import styles from './IconButton.module.css'

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** What it does: the label of a button without text, and its tooltip. */
  label: string
  icon: ReactNode
  small?: boolean
  /** For a button that stays down, such as the star of the primary TV. */
  pressed?: boolean
}

export function IconButton({ label, icon, small, pressed, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      {...tooltip(label)}
      {...rest}
      className={classes(styles.button, small && styles.small, className)}
    >
      {icon}
    </button>
  )
}
