import type { ReactNode } from 'react'
import { X } from 'lucide-react'
import { classes } from '../../../parts/classes'
import { IconButton } from '../../../parts/IconButton'
import { tooltipWhenCut } from '../../../parts/Tooltip'
import styles from './SidebarCard.module.css'

interface SidebarCardProps {
  title: string
  icon?: ReactNode
  /** What the corner button does; without it there is none. */
  corner?: { label: string; icon?: ReactNode; onClick(): void }
  /** In a low window only its button stays, on one line: the TVs need the room. */
  folds?: boolean
  children?: ReactNode
}

/** News that stays in sight until it is dealt with. */
export function SidebarCard({ title, icon, corner, folds, children }: SidebarCardProps) {
  return (
    <section aria-label={title} className={classes(styles.card, folds && styles.folds)}>
      <header className={styles.header}>
        {icon}
        <h2 className={styles.title} {...tooltipWhenCut(title)}>
          {title}
        </h2>
        {corner && (
          <IconButton small label={corner.label} icon={corner.icon ?? <X />} onClick={corner.onClick} />
        )}
      </header>
      {children}
    </section>
  )
}
