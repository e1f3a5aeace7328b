import type { ComponentProps, ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import { tooltipAttributes } from './TooltipLayer'
import styles from './IconButton.module.css'

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** What the button does, for the tooltip and for screen readers. */
  label: string
  icon: ReactNode
  small?: boolean
  /**
   * Whether the button is switched on, for example the star of the primary TV. Missing for buttons that only start an
   * action.
   */
  pressed?: boolean
}

export function IconButton({ label, icon, small, pressed, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      {...tooltipAttributes(label)}
      {...rest}
      className={joinClassNames(styles.button, small && styles.small, className)}
    >
      {icon}
    </button>
  )
}
