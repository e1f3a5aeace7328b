import type { ReactNode } from 'react'
import { isBeside } from './isBeside'
import styles from './ScreenBar.module.css'

interface ScreenBarProps {
  /** A click that meets none of the controls. */
  onClickBeside?(): void
  children: ReactNode
}

/** A wall of pictures has one quiet line of controls above it, which stays in sight. */
export function ScreenBar({ onClickBeside, children }: ScreenBarProps) {
  return (
    <div className={styles.bar} onClick={(event) => isBeside(event) && onClickBeside?.()}>
      {children}
    </div>
  )
}
