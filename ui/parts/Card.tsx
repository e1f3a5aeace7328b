import type { ComponentProps } from 'react'
import { classes } from './classes'
import styles from './Card.module.css'

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: string
}

/** Groups things that belong together on a background of their own. */
export function Card({ title, className, children, ...rest }: CardProps) {
  return (
    <section {...rest} className={classes(styles.card, className)}>
      {title && <h2 className={styles.title}>{title}</h2>}
      {children}
    </section>
  )
}
