import { defaultCollection } from '../../collections/records/libraryRecords'
import { Select } from '../../parts/Select'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { Button } from '../../parts/Button'
import type { Staging } from './useSaveAndSendChoice'
import { systemWords } from '../../../shared/systemWords'
import styles from './CollectionSelect.module.css'

/**
 * A menu in which the user chooses the collection that the pictures are saved to. Shows nothing if there is no
 * collection to which pictures can be added.
 */
export function CollectionSelect({ staging }: { staging: Staging }) {
  const { offered, collection, chooseCollection, isConnecting } = staging
  if (!collection) return null
  const hint = collection.isLocalOnly
    ? 'Desktop-only local collection'
    : 'Collection these photos are saved to'
  return (
    <span className={styles.select} {...nameTooltipAttributes(collection.name, hint)}>
      <Select
        label="Collection"
        value={collection.id}
        disabled={isConnecting}
        options={offered.map(({ id, name, emoji }) => ({
          value: id,
          label: `${emoji || defaultCollection.emoji} ${name}`,
        }))}
        onChange={chooseCollection}
      />
    </span>
  )
}

/** Tells users who aren't signed in where their pictures are saved. */
export function GuestNote({ onSignIn }: { onSignIn(): void }) {
  return (
    <p className={styles.guest}>
      Cropped art always saves to this {systemWords.computer}.{' '}
      <Button small variant="quiet" onClick={onSignIn}>
        Sign in
      </Button>{' '}
      for collections that sync across devices.
    </p>
  )
}
