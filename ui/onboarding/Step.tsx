import type { ReactNode } from 'react'
import styles from './Step.module.css'

export interface StepProps {
  onNext(): void
  onBack(): void
}

interface StepLayoutProps {
  /** Above the title: a picture of what the step is about. */
  picture?: ReactNode
  title: string
  text?: ReactNode
  /** At the foot, the button that goes on last. */
  actions: ReactNode
  children?: ReactNode
}

/** Title, task and buttons stand in the same place in every step. */
export function Step({ picture, title, text, actions, children }: StepLayoutProps) {
  return (
    <section className={styles.step}>
      <header className={styles.header}>
        {picture}
        <h1>{title}</h1>
        {text && <p>{text}</p>}
      </header>
      <div className={styles.body}>{children}</div>
      <footer className={styles.actions}>{actions}</footer>
    </section>
  )
}
