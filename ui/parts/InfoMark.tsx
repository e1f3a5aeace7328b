import { Info } from 'lucide-react'
import { tooltipAttributes } from './TooltipLayer'
import styles from './InfoMark.module.css'

/** An info icon beside a title. Its tooltip explains the title. */
export const InfoMark = ({ label, text }: { label: string; text: string }) => (
  <button type="button" className={styles.mark} aria-label={label} {...tooltipAttributes(text)}>
    <Info />
  </button>
)
