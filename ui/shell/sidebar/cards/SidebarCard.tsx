import type { ReactNode } from 'react'
import { X } from 'lucide-react'
import { joinClassNames } from '../../../parts/joinClassNames'
import { IconButton } from '../../../parts/IconButton'
import { tooltipAttributesWithNameIfCutOff } from '../../../parts/TooltipLayer'
import styles from './SidebarCard.module.css'

interface SidebarCardProps {
  title: string
  icon?: ReactNode
  /** The button in the corner, if there is one. */
  corner?: { label: string; icon?: ReactNode; onClick(): void }
  /** True if the card shows only its icon and buttons when the window is low. This leaves more space for the TVs. */
  folds?: boolean
  children?: ReactNode
}

/** A card with a message in the sidebar, for example about a sync or an update. */
export function SidebarCard({ title, icon, corner, folds, children }: SidebarCardProps) {
  return (
    <section aria-label={title} className={joinClassNames(styles.card, folds && styles.folds)}>
      <header className={styles.header}>
        {icon}
        <h2 className={styles.title} {...tooltipAttributesWithNameIfCutOff(title)}>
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
