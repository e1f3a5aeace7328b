import { useState } from 'react'
import { Check, Monitor } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { Spinner } from '../../parts/Spinner'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import { collectionNameColor, collectionBackground } from '../form/collectionLook'
import { defaultCollection } from '../records/libraryRecords'
import {
  isMissingFromAccount,
  missingFromAccountLabel,
  missingFromAccountMessage,
} from '../records/missingFromAccount'
import { pictureCountToShow } from '../records/notFullyLoaded'
import type { UserCollection } from '../userCollection'
import styles from './CollectionButton.module.css'

interface CollectionButtonProps {
  collection: UserCollection
  /** True if the collection already has at least one of the pictures to add. */
  hasAnyPictureToAdd: boolean
  /** Null if nothing can be added to the collection. */
  onChoose: (() => Promise<void>) | null
}

/** A button for choosing one of the user's collections. */
export function CollectionButton({ collection, hasAnyPictureToAdd, onChoose }: CollectionButtonProps) {
  const { name, emoji, isLocalOnly, conversionStatus } = collection
  const color = collection.color || defaultCollection.color
  const isMissing = isMissingFromAccount(collection)
  const isConverting = conversionStatus === 'converting'
  const note = isMissing ? missingFromAccountLabel(collection) : isConverting ? 'Converting' : null
  const [running, setRunning] = useState(0)

  const choose = async () => {
    if (!onChoose) return
    setRunning((count) => count + 1)
    await onChoose()
    setRunning((count) => count - 1)
  }

  return (
    <button
      type="button"
      // The button isn't `disabled`, because its tooltip must explain why nothing can be added.
      aria-disabled={!onChoose}
      aria-busy={running > 0}
      className={joinClassNames(styles.choice, !onChoose && styles.off)}
      style={{ background: collectionBackground(color) }}
      // Ignores the second click of a double click. Separate clicks count, because the dialog may have been opened for
      // another picture in between.
      onClick={({ detail }) => detail < 2 && void choose()}
      {...nameTooltipAttributes(name, isMissing ? missingFromAccountMessage(collection) : undefined)}
    >
      <span aria-hidden className={styles.emoji}>
        {emoji || defaultCollection.emoji}
      </span>
      <span className={styles.texts}>
        <span className={styles.name} style={{ color: collectionNameColor(color) }}>
          {name}
        </span>
        {note && <span className={styles.note}>{note}</span>}
      </span>
      {isLocalOnly && (
        <span
          role="img"
          aria-label="Local collection"
          {...tooltipAttributes('Desktop-only local collection')}
        >
          <Monitor aria-hidden />
        </span>
      )}
      {running > 0 ? (
        <Spinner size={16} />
      ) : (
        hasAnyPictureToAdd && <Check role="img" aria-label="Has it already" />
      )}
      <span className={styles.count}>{pictureCountToShow(collection)}</span>
    </button>
  )
}
