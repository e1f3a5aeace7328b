import type { ReactNode } from 'react'
import styles from './PictureBadge.module.css'

/** A short label in the corner of a picture. */
export const PictureBadge = ({ children }: { children: ReactNode }) => (
  <span className={styles.badge}>{children}</span>
)
