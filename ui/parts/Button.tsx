import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import { Spinner } from './Spinner'
import styles from './Button.module.css'

interface ButtonProps extends ComponentProps<'button'> {
  /** Use "primary" at most once per screen. A "quiet" button has no background until the pointer is over it. */
  variant?: 'primary' | 'plain' | 'quiet' | 'danger'
  small?: boolean
  icon?: ReactNode
  /**
   * True while the work that the button started is running. The button then shows a spinner, ignores clicks and keeps
   * the focus.
   */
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
      className={joinClassNames(styles.button, styles[variant], small && styles.small, className)}
      disabled={disabled && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={busy ? preventSubmit : onClick}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
  )
}

/** Handles a click on a busy button: does nothing, and prevents a submit button from sending its form again. */
const preventSubmit = (event: MouseEvent) => event.preventDefault()
