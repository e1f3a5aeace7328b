import type { ComponentProps, ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import styles from './ChoiceButton.module.css'

interface ChoiceButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ReactNode
  name: string
  /** A smaller line of text below the name. */
  detail?: ReactNode
  /** Highlights the icon of a TV to which Orvella has a connection now. */
  isConnected?: boolean
}

/** An item in a list from which the user picks something, such as a TV. */
export function ChoiceButton({ icon, name, detail, isConnected, className, ...rest }: ChoiceButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={joinClassNames(styles.row, isConnected && styles.connected, className)}
    >
      {icon}
      <span className={styles.texts}>
        <span>{name}</span>
        {detail && <span className={styles.detail}>{detail}</span>}
      </span>
    </button>
  )
}
