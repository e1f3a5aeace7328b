import type { ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import { isClickOutsideControls } from './isClickOutsideControls'
import { nameTooltipAttributes } from './TooltipLayer'
import styles from './Screen.module.css'

interface ScreenProps {
  title: ReactNode
  /** A smaller line below the title, for example the number of pictures. */
  subtitle?: ReactNode
  /** Shown before the title, for example a back button. */
  leading?: ReactNode
  /** Controls at the right end of the header. */
  actions?: ReactNode
  /** Limits the width, for texts and settings: long lines are hard to read. */
  narrow?: boolean
  /**
   * Called for a click on the header that hits none of its controls. Screens use it to clear a selection. With this
   * callback, the header stays visible during scrolling, because it contains the menu for the selected pictures.
   */
  onClickHeaderBackground?(): void
  className?: string
  children?: ReactNode
}

/** The common layout of screens: a header, margins and spacing. */
export function Screen({
  title,
  subtitle,
  leading,
  actions,
  narrow,
  onClickHeaderBackground,
  className,
  children,
}: ScreenProps) {
  return (
    <div className={joinClassNames(styles.screen, narrow && styles.narrow, className)}>
      <header
        className={joinClassNames(styles.header, onClickHeaderBackground && styles.sticky)}
        onClick={(event) => isClickOutsideControls(event) && onClickHeaderBackground?.()}
      >
        <div className={styles.name}>
          {leading}
          <div className={styles.titles}>
            <h1 {...(typeof title === 'string' && nameTooltipAttributes(title))}>{title}</h1>
            {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
          </div>
        </div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </header>
      {children}
    </div>
  )
}
