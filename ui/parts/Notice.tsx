import type { ReactNode } from 'react'
import { CircleAlert, Info } from 'lucide-react'
import { classes } from './classes'
import styles from './Notice.module.css'

interface NoticeProps {
  /** "danger" for what has gone wrong; it is read out at once. */
  tone?: 'info' | 'danger'
  className?: string
  children: ReactNode
}

/** A sentence that must not be overlooked, between the other things on a screen. */
export function Notice({ tone = 'info', className, children }: NoticeProps) {
  return (
    <div
      role={tone === 'danger' ? 'alert' : undefined}
      className={classes(styles.notice, styles[tone], className)}
    >
      {tone === 'danger' ? <CircleAlert aria-hidden /> : <Info aria-hidden />}
      <div>{children}</div>
    </div>
  )
}
