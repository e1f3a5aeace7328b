import type { Ref } from 'react'
import styles from './DragFrame.module.css'

/** The rectangle of a drag that selects. It belongs into the grid, beside the tiles. */
export const DragFrame = ({ ref }: { ref: Ref<HTMLDivElement> }) => (
  <div ref={ref} hidden className={styles.frame} />
)
