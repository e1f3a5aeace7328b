import type { ReactNode } from 'react'
import { X } from 'lucide-react'
import { joinClassNames } from '../../../parts/joinClassNames'
import { IconButton } from '../../../parts/IconButton'
import { nameTooltipAttributes } from '../../../parts/TooltipLayer'
import styles from './SidebarCard.module.css'

interface SidebarCardProps {
  title: string
  icon?: ReactNode
  /** The button in the corner, if there is one. */
  cornerButton?: { label: string; icon?: ReactNode; onClick(): void }
  /** True if the card shows only its icon and buttons when the window is low. This leaves more space for the TVs. */
  shrinksInLowWindow?: boolean
  children?: ReactNode
}

/** A card with a message in the sidebar, for example about a sync or an update. */
export function SidebarCard({ title, icon, cornerButton, shrinksInLowWindow, children }: SidebarCardProps) {
  return (
    <section aria-label={title} className={joinClassNames(styles.card, shrinksInLowWindow && styles.shrinks)}>
      <header className={styles.header}>
        {icon}
        <h2 className={styles.title} {...nameTooltipAttributes(title)}>
          {title}
        </h2>
        {cornerButton && (
          <IconButton
            small
            label={cornerButton.label}
            icon={cornerButton.icon ?? <X />}
            onClick={cornerButton.onClick}
          />
        )}
      </header>
      {children}
    </section>
  )
}
