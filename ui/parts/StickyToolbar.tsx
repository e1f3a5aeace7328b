import type { ReactNode } from 'react'
import { isClickOutsideControls } from './isClickOutsideControls'
import styles from './StickyToolbar.module.css'

interface StickyToolbarProps {
  /** Called for a click on the bar that hits none of its controls. */
  onClickBackground?(): void
  children: ReactNode
}

/** A line of controls above a grid of pictures or collections. It stays visible while the user scrolls. */
export function StickyToolbar({ onClickBackground, children }: StickyToolbarProps) {
  return (
    <div className={styles.bar} onClick={(event) => isClickOutsideControls(event) && onClickBackground?.()}>
      {children}
    </div>
  )
}
