import { useState } from 'react'
import { Check } from 'lucide-react'
import { COLLECTION_COLORS } from '../../../shared/collectionColours'
import { Button } from '../../parts/Button'
import { classes } from '../../parts/classes'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { Tabs } from '../../parts/Tabs'
import { TextField } from '../../parts/TextField'
import type { CollectionData } from '../store/saveCollection'
import { defaultCollection } from '../libraryRecords'
import type { UserCollection } from '../userCollection'
import { collectionColorSwatches, collectionEmojiCategories, collectionTint } from './collectionLook'
import styles from './CollectionFormModal.module.css'

const longestName = 50

interface CollectionFormModalProps {
  isOpen: boolean
  /** None for a new one. */
  collection?: UserCollection | null
  /** Tells of its own failures, and closes the form after a success. */
  onSave(data: CollectionData): Promise<unknown>
  onClose(): void
}

export function CollectionFormModal({ isOpen, collection, onSave, onClose }: CollectionFormModalProps) {
  // A form that is opened again begins anew. While it is open, a sync may renew the collection's record.
  const subject = isOpen ? (collection?.id ?? 'new') : null
  const [opened, setOpened] = useState({ subject, count: 0 })
  if (opened.subject !== subject) setOpened({ subject, count: opened.count + (subject ? 1 : 0) })
  return <CollectionForm key={opened.count} {...{ isOpen, collection, onSave, onClose }} />
}

function CollectionForm({ isOpen, collection, onSave, onClose }: CollectionFormModalProps) {
  const [name, setName] = useState(collection?.name ?? '')
  const [emoji, setEmoji] = useState(collection?.emoji || defaultCollection.emoji)
  const [color, setColor] = useState<string>(collection?.color || COLLECTION_COLORS.red)
  const [category, setCategory] = useState(collectionEmojiCategories[0]!)
  const [isSaving, setSaving] = useState(false)
  const isEditing = Boolean(collection?.id)
  const canSave = name.trim() !== '' && !isSaving

  const save = async () => {
    if (!canSave) return
    setSaving(true)
    try {
      await onSave({
        ...(collection?.id && { id: collection.id }),
        name: name.trim(),
        description: (collection?.description ?? '').trim(),
        emoji,
        color,
        images: collection?.images ?? [],
      })
    } finally {
      setSaving(false)
    }
  }

  return (
    <Dialog
      isOpen={isOpen}
      title={isEditing ? 'Edit Collection' : 'Create Collection'}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" busy={isSaving} disabled={!canSave} onClick={save}>
            {isSaving ? 'Saving...' : isEditing ? 'Update' : 'Create'}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <div className={styles.preview} style={{ color, background: collectionTint(color) }}>
          <span aria-hidden>{emoji}</span>
          <span className={styles.previewName}>{name || 'Collection Name'}</span>
        </div>
        <TextField
          label="Name"
          autoFocus
          placeholder="e.g., Nature Landscapes"
          maxLength={longestName}
          value={name}
          onChange={setName}
          onKeyDown={onEnter(save)}
          trailing={
            <span className={styles.counter}>
              {name.length}/{longestName}
            </span>
          }
        />
        <div role="group" aria-label="Color" className={styles.group}>
          <span className={styles.label}>Color</span>
          <div className={styles.colors}>
            {collectionColorSwatches.map((swatch) => (
              <button
                key={swatch}
                type="button"
                aria-label={swatch}
                aria-pressed={swatch === color}
                style={{ background: swatch }}
                onClick={() => setColor(swatch)}
              >
                {swatch === color && <Check aria-hidden />}
              </button>
            ))}
          </div>
        </div>
        <div role="group" aria-label="Emoji" className={styles.group}>
          <span className={styles.label}>Emoji</span>
          <Tabs
            small
            label="Kind of emoji"
            value={category.key}
            options={collectionEmojiCategories.map(({ key, label }) => ({ value: key, label }))}
            onChange={(key) => setCategory(collectionEmojiCategories.find((each) => each.key === key)!)}
          />
          <div className={styles.emoji}>
            {category.emoji.map((each) => (
              <button
                key={each}
                type="button"
                aria-pressed={each === emoji}
                className={classes(each === emoji && styles.chosen)}
                onClick={() => setEmoji(each)}
              >
                {each}
              </button>
            ))}
          </div>
        </div>
      </div>
    </Dialog>
  )
}
