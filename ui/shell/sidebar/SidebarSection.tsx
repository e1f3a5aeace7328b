import type { ReactNode } from 'react'
import { ChevronDown } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import styles from './SidebarSection.module.css'

interface SidebarSectionProps {
  label: string
  isCollapsed: boolean
  /** Collapses or expands the section. Without this callback, the section can't be collapsed. */
  onToggle?(): void
  /** The button at the end of the header, which adds an entry. */
  action?: ReactNode
  children: ReactNode
}

export function SidebarSection({ label, isCollapsed, onToggle, action, children }: SidebarSectionProps) {
  return (
    <section className={styles.section}>
      <header className={styles.header}>
        {onToggle ? (
          <button type="button" aria-expanded={!isCollapsed} className={styles.toggle} onClick={onToggle}>
            {label}
            <ChevronDown
              className={joinClassNames(styles.chevron, isCollapsed && styles.turned)}
              aria-hidden
            />
          </button>
        ) : (
          <span className={styles.toggle}>{label}</span>
        )}
        {action}
      </header>
      {!isCollapsed && children}
    </section>
  )
}
