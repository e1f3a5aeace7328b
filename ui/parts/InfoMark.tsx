import { Info } from 'lucide-react'
import { tooltip } from './Tooltip'
import styles from './InfoMark.module.css'

/** Stands beside a title and explains it to whoever points at it. */
export const InfoMark = ({ label, text }: { label: string; text: string }) => (
  <button type="button" className={styles.mark} aria-label={label} {...tooltip(text)}>
    <Info />
  </button>
)
