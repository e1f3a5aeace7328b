import type { ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import styles from './Tag.module.css'

export type Tone = 'neutral' | 'on' | 'pending' | 'off' | 'success' | 'danger'

interface TagProps {
  tone?: Tone
  /** Shows a dot in the tone's colour, for example for the state of a TV. */
  dot?: boolean
  className?: string
  children: ReactNode
}

export function Tag({ tone = 'neutral', dot, className, children }: TagProps) {
  return (
    <span className={joinClassNames(styles.tag, styles[tone], className)}>
      {dot && <Dot tone={tone} />}
      {children}
    </span>
  )
}

/** Shows a state, such as that of a TV, as a coloured dot. A text beside the dot must say the same in words. */
export const Dot = ({ tone }: { tone: Tone }) => <span className={joinClassNames(styles.dot, styles[tone])} />
