import type { ReactNode } from 'react'
import styles from './MessageButtons.module.css'

/** The row of buttons below the text of a message that is shown with `toast(…)`. */
export const MessageButtons = ({ children }: { children: ReactNode }) => (
  <div className={styles.buttons}>{children}</div>
)
