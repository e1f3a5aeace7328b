import type { ReactNode } from 'react'
import { classes } from './classes'
import { isBeside } from './isBeside'
import { tooltipWhenCut } from './Tooltip'
import styles from './Screen.module.css'

interface ScreenProps {
  title: ReactNode
  /** One quiet line below the title: how many pictures, whose collection. */
  subtitle?: ReactNode
  /** Stands before the title, as a button that leads back does. */
  leading?: ReactNode
  /** At the right end of the header. */
  actions?: ReactNode
  /** For texts and settings, which are hard to read across a whole window. */
  narrow?: boolean
  /**
   * A click in the header that meets none of its controls. Such a header stays in sight: whoever selects pictures far
   * below needs its menu.
   */
  onClickBeside?(): void
  className?: string
  children?: ReactNode
}

/** The same header, margins and rhythm on every screen. */
export function Screen({
  title,
  subtitle,
  leading,
  actions,
  narrow,
  onClickBeside,
  className,
  children,
}: ScreenProps) {
  return (
    <div className={classes(styles.screen, narrow && styles.narrow, className)}>
      <header
        className={classes(styles.header, onClickBeside && styles.stays)}
        onClick={(event) => isBeside(event) && onClickBeside?.()}
      >
        <div className={styles.name}>
          {leading}
          <div className={styles.titles}>
            <h1 {...(typeof title === 'string' && tooltipWhenCut(title))}>{title}</h1>
            {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
          </div>
        </div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </header>
      {children}
    </div>
  )
}
