import { joinClassNames } from './joinClassNames'
import styles from './ProgressBar.module.css'

interface ProgressBarProps {
  /** From 0 to 1, or null while the progress is unknown. */
  fraction: number | null
  label: string
  className?: string
}

export function ProgressBar({ fraction, label, className }: ProgressBarProps) {
  const part = fraction === null ? null : Math.min(1, Math.max(0, fraction))
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={part === null ? undefined : Math.round(part * 100)}
      className={joinClassNames(styles.bar, part === null && styles.unknown, className)}
    >
      <div style={part === null ? undefined : { scale: `${part} 1` }} />
    </div>
  )
}
