import type { KeyboardEvent, ReactNode } from 'react'
import { classes } from './classes'
import styles from './Tabs.module.css'

export interface Tab<T extends string> {
  value: T
  label: string
  /** Takes the label's place where there is little room. */
  shortLabel?: string
  icon?: ReactNode
}

interface TabsProps<T extends string> {
  /** None of them while something else is shown, such as what a search has found. */
  value: T | null
  options: ReadonlyArray<Tab<NoInfer<T>>>
  onChange(value: NoInfer<T>): void
  label: string
  small?: boolean
  className?: string
}

/** Lists that take turns in one place. Arrow keys go along them; nothing is loaded until one is chosen. */
export function Tabs<T extends string>({ value, options, onChange, label, small, className }: TabsProps<T>) {
  const reachable = options.some((option) => option.value === value) ? value : options[0]?.value
  return (
    <div
      role="tablist"
      aria-label={label}
      className={classes(styles.tabs, small && styles.small, className)}
      onKeyDown={moveFocus}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="tab"
          aria-label={option.label}
          aria-selected={option.value === value}
          tabIndex={option.value === reachable ? 0 : -1}
          className={styles.tab}
          onClick={() => onChange(option.value)}
        >
          {option.icon}
          <span className={classes(option.shortLabel && styles.long)}>{option.label}</span>
          {option.shortLabel && <span className={styles.short}>{option.shortLabel}</span>}
        </button>
      ))}
    </div>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const place = tabs.indexOf(document.activeElement as HTMLElement)
  const target = {
    ArrowRight: (place + 1) % tabs.length,
    ArrowLeft: (place - 1 + tabs.length) % tabs.length,
    Home: 0,
    End: tabs.length - 1,
  }[event.key]
  if (target === undefined) return
  event.preventDefault()
  tabs[target]?.focus()
}
