import type { Ref } from 'react'
import styles from './SelectionRectangle.module.css'

/** The rectangle that the user draws to select tiles. Render it inside the grid. */
export const SelectionRectangle = ({ ref }: { ref: Ref<HTMLDivElement> }) => (
  <div ref={ref} hidden className={styles.frame} />
)
