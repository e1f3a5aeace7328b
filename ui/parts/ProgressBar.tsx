import { joinClassNames } from './joinClassNames'
import styles from './ProgressBar.module.css'

interface ProgressBarProps {
  /** From 0 to 1, or null while the progress is unknown. */
  value: number | null
  label: string
  className?: string
}

export function ProgressBar({ value, label, className }: ProgressBarProps) {
  const part = value === null ? null : Math.min(1, Math.max(0, value))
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
