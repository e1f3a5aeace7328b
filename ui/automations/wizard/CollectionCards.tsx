import { HardDrive } from 'lucide-react'
import type { CSSProperties } from 'react'
import { defaultCollection } from '../../collections/records/libraryRecords'
import { pictureCountToShow } from '../../collections/records/notFullyLoaded'
import type { CollectionsById, UserCollection } from '../../collections/userCollection'
import { joinClassNames } from '../../parts/joinClassNames'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import styles from './CollectionCards.module.css'

interface CollectionCardsProps {
  label: string
  collections: CollectionsById
  isChosen(id: string): boolean
  onChoose(id: string): void
}

export const collectionTintStyle = ({ color }: Pick<UserCollection, 'color'>) =>
  ({ '--tint': color || defaultCollection.color }) as CSSProperties

export function CollectionCards({ label, collections, isChosen, onChoose }: CollectionCardsProps) {
  return (
    <section>
      <h3 className={styles.label}>{label}</h3>
      {collections.size === 0 ? (
        <p className={styles.note}>
          No collections yet. Create or save a collection first, then come back here.
        </p>
      ) : (
        <ul className={styles.cards}>
          {[...collections].map(([id, collection]) => {
            const isOn = isChosen(id)
            return (
              <li key={id}>
                <button
                  type="button"
                  aria-pressed={isOn}
                  className={joinClassNames(styles.card, isOn && styles.chosen)}
                  style={collectionTintStyle(collection)}
                  onClick={() => onChoose(id)}
                  {...nameTooltipAttributes(collection.name)}
                >
                  <span aria-hidden>{collection.emoji || defaultCollection.emoji}</span>
                  <span className={styles.name}>{collection.name}</span>
                  {collection.isLocalOnly && (
                    <span role="img" aria-label="Local collection" {...tooltipAttributes('Local collection')}>
                      <HardDrive />
                    </span>
                  )}
                  <span className={styles.count}>{pictureCountToShow(collection)}</span>
                </button>
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}
