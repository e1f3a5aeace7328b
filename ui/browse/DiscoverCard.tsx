import type { CSSProperties, ReactNode } from 'react'
import { Picture } from '../parts/Picture'
import { defaultCollection } from '../collections/records/libraryRecords'
import styles from './DiscoverCard.module.css'

interface DiscoverCardProps {
  name: string
  /** A line below the name, such as "by Anna". */
  subtitle?: string
  emoji?: string
  /** The address of a museum's logo. The card shows the logo before the name, instead of the emoji. */
  photo?: string
  color?: string | null
  cover?: string | null
  /** Counts that the card shows on its picture, such as the number of pictures in the collection. */
  counts?: ReactNode[]
  onOpen(): void
}

/** The card of a curated collection, a community collection or a museum. */
export function DiscoverCard(props: DiscoverCardProps) {
  const { name, subtitle, emoji, photo, color, cover, counts = [], onOpen } = props
  return (
    <li>
      <button
        type="button"
        className={styles.card}
        style={{ '--tint': color || 'var(--color-accent)' } as CSSProperties}
        onClick={onOpen}
      >
        <span className={styles.cover}>
          {cover ? (
            <Picture src={cover} alt="" />
          ) : (
            <span aria-hidden>{emoji || defaultCollection.emoji}</span>
          )}
        </span>
        {counts.length > 0 && (
          <span className={styles.counts}>
            {counts.map((count, place) => (
              <span key={place}>{count}</span>
            ))}
          </span>
        )}
        <span className={styles.name}>
          {photo ? <img src={photo} alt="" /> : <span aria-hidden>{emoji}</span>}
          <span className={styles.texts}>
            {name}
            {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
          </span>
        </span>
      </button>
    </li>
  )
}

export const CollectionCardList = ({ children }: { children: ReactNode }) => (
  <ul className={styles.cards}>{children}</ul>
)
