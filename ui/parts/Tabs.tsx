import type { KeyboardEvent, ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import styles from './Tabs.module.css'

export interface Tab<T extends string> {
  value: T
  label: string
  /** Replaces the label in a narrow window. */
  shortLabel?: string
  icon?: ReactNode
}

interface TabsProps<T extends string> {
  /** Null while no tab is active, for example because search results are shown. */
  value: T | null
  options: ReadonlyArray<Tab<NoInfer<T>>>
  onChange(value: NoInfer<T>): void
  label: string
  small?: boolean
}

/** A row of tabs. The arrow keys only move the focus, so that no list is loaded before the user opens its tab. */
export function Tabs<T extends string>({ value, options, onChange, label, small }: TabsProps<T>) {
  const reachable = options.some((option) => option.value === value) ? value : options[0]?.value
  return (
    <div
      role="tablist"
      aria-label={label}
      className={joinClassNames(styles.tabs, small && styles.small)}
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
          <span className={joinClassNames(option.shortLabel && styles.long)}>{option.label}</span>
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
  if (target === undefined || event.altKey) return
  event.preventDefault()
  tabs[target]?.focus()
}
