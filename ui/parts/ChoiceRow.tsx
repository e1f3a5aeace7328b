import type { ComponentProps, ReactNode } from 'react'
import { classes } from './classes'
import styles from './ChoiceRow.module.css'

interface ChoiceRowProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ReactNode
  name: string
  /** A quiet line below the name. */
  detail?: ReactNode
  /** The icon shines: what it stands for is connected. */
  isLit?: boolean
}

/** One thing of a list from which something is chosen, such as a TV. */
export function ChoiceRow({ icon, name, detail, isLit, className, ...rest }: ChoiceRowProps) {
  return (
    <button type="button" {...rest} className={classes(styles.row, isLit && styles.lit, className)}>
      {icon}
      <span className={styles.texts}>
        <span>{name}</span>
        {detail && <span className={styles.detail}>{detail}</span>}
      </span>
    </button>
  )
}
