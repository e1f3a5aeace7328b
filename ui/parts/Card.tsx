import type { ComponentProps } from 'react'
import { joinClassNames } from './joinClassNames'
import styles from './Card.module.css'

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: string
}

/** A box with its own background, for texts and controls that belong together. */
export function Card({ title, className, children, ...rest }: CardProps) {
  return (
    <section {...rest} className={joinClassNames(styles.card, className)}>
      {title && <h2 className={styles.title}>{title}</h2>}
      {children}
    </section>
  )
}
