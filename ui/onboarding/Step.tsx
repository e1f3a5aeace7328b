import { useId, type ReactNode } from 'react'
import styles from './Step.module.css'

export interface StepProps {
  onNext(): void
  onBack(): void
}

interface StepLayoutProps {
  aboveTitle?: ReactNode
  title: string
  text?: ReactNode
  /** The buttons at the bottom. The one that continues comes last. */
  actions: ReactNode
  children?: ReactNode
}

/** The layout of all steps, with title, text and buttons in the same places. */
export function Step({ aboveTitle, title, text, actions, children }: StepLayoutProps) {
  const titleId = useId()
  return (
    // As the name of a group, the title is read out when the focus moves to one of the step's buttons.
    <section role="group" aria-labelledby={titleId} className={styles.step}>
      {/* A scan replaces the title without moving the focus, so screen readers must announce the new title. */}
      <header aria-live="polite" className={styles.header}>
        {aboveTitle}
        <h1 id={titleId}>{title}</h1>
        {text && <p>{text}</p>}
      </header>
      <div className={styles.body}>{children}</div>
      <footer className={styles.actions}>{actions}</footer>
    </section>
  )
}
