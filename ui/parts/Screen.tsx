import type { ReactNode } from 'react'
import { classes } from './classes'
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
  className?: string
  children?: ReactNode
}

/** The same header, margins and rhythm on every screen. */
export function Screen({ title, subtitle, leading, actions, narrow, className, children }: ScreenProps) {
  return (
    <div className={classes(styles.screen, narrow && styles.narrow, className)}>
      <header className={styles.header}>
        {leading}
        <div className={styles.titles}>
          <h1>{title}</h1>
          {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
        </div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </header>
      {children}
    </div>
  )
}
