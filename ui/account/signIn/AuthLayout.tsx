import type { ReactNode } from 'react'
import styles from './AuthScreen.module.css'

interface AuthLayoutProps {
  title: string
  subtitle: string
  children: ReactNode
}

/** A title, a line of text and, below them, a view of the sign-in screen. */
export function AuthLayout({ title, subtitle, children }: AuthLayoutProps) {
  return (
    <div className={styles.layout}>
      <header>
        <h1>{title}</h1>
        <p>{subtitle}</p>
      </header>
      {children}
    </div>
  )
}
