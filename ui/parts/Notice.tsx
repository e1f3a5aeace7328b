import type { ReactNode } from 'react'
import { CircleAlert, Info } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import styles from './Notice.module.css'

interface NoticeProps {
  /** "danger" is for errors. Screen readers read such a notice out immediately. */
  tone?: 'info' | 'danger'
  className?: string
  children: ReactNode
}

/** An important message within a screen or a dialog. */
export function Notice({ tone = 'info', className, children }: NoticeProps) {
  return (
    <div
      role={tone === 'danger' ? 'alert' : undefined}
      className={joinClassNames(styles.notice, styles[tone], className)}
    >
      {tone === 'danger' ? <CircleAlert aria-hidden /> : <Info aria-hidden />}
      <div>{children}</div>
    </div>
  )
}
