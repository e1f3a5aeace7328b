import type { ReactNode } from 'react'
import { joinClassNames } from '../../parts/joinClassNames'
import styles from './Pills.module.css'

interface Pill {
  value: string
  label: string
}

interface PillsProps {
  label: string
  options: readonly Pill[]
  isChosen(value: string): boolean
  onChoose(value: string): void
  /** An explanation below the pills. */
  children?: ReactNode
}

/** A group of buttons for a choice. Wraps into several rows if there are many. */
export function Pills({ label, options, isChosen, onChoose, children }: PillsProps) {
  return (
    <section>
      <h3 className={styles.label}>{label}</h3>
      <div role="group" aria-label={label} className={styles.pills}>
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            aria-pressed={isChosen(option.value)}
            className={joinClassNames(styles.pill, isChosen(option.value) && styles.chosen)}
            onClick={() => onChoose(option.value)}
          >
            {option.label}
          </button>
        ))}
      </div>
      {children}
    </section>
  )
}
