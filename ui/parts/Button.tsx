import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { classes } from './classes'
import { Spinner } from './Spinner'
import styles from './Button.module.css'

interface ButtonProps extends ComponentProps<'button'> {
  /** "primary" once a screen at most; "quiet" has no surface until it is touched. */
  variant?: 'primary' | 'plain' | 'quiet' | 'danger'
  small?: boolean
  icon?: ReactNode
  /** Work that this button started is under way: it turns and takes no clicks, but keeps the focus. */
  busy?: boolean
}

export function Button({
  variant = 'plain',
  small,
  icon,
  busy,
  disabled,
  onClick,
  className,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={classes(styles.button, styles[variant], small && styles.small, className)}
      disabled={disabled && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={busy ? ignore : onClick}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
  )
}

/** A form isn't sent either. */
const ignore = (event: MouseEvent) => event.preventDefault()
