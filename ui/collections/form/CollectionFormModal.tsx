import { useState } from 'react'
import { COLLECTION_COLORS } from '../../../shared/collectionColors'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { TextField } from '../../parts/TextField'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import type { CollectionData } from '../store/saveCollection'
import { defaultCollection } from '../records/libraryRecords'
import type { UserCollection } from '../userCollection'
import { collectionNameColor, collectionBackground } from './collectionLook'
import { EmojiAndColorChoice } from './EmojiAndColorChoice'
import styles from './CollectionFormModal.module.css'

const longestName = 50

type Look = Pick<CollectionData, 'name' | 'emoji' | 'color'>

interface CollectionFormModalProps {
  isOpen: boolean
  /** The collection to edit. Missing if the form creates a new collection. */
  collection?: UserCollection | null
  /** Saves the collection. It must tell the user about errors, and close the form after a success. */
  onSave(data: CollectionData): Promise<unknown>
  onClose(): void
}

export function CollectionFormModal({ isOpen, collection, onSave, onClose }: CollectionFormModalProps) {
  // The id of the edited collection, "new" for a new one, or null while the form is closed. The form is reset when it
  // is opened or gets another collection, but not when a sync updates the same collection.
  const subject = isOpen ? (collection?.id ?? 'new') : null
  const [opened, setOpened] = useState({ subject, count: 0 })
  if (opened.subject !== subject) setOpened({ subject, count: opened.count + (subject ? 1 : 0) })
  return <CollectionForm key={opened.count} {...{ isOpen, collection, onSave, onClose }} />
}

function CollectionForm({ isOpen, collection, onSave, onClose }: CollectionFormModalProps) {
  /**
   * The fields that the user has changed. The others show the stored values, which another computer may change while
   * the form is open.
   */
  const [changes, setChanges] = useState<Partial<Look>>({})
  const change = (look: Partial<Look>) => setChanges((earlier) => ({ ...earlier, ...look }))
  const name = changes.name ?? collection?.name ?? ''
  const emoji = changes.emoji ?? (collection?.emoji || defaultCollection.emoji)
  const color = changes.color ?? (collection?.color || COLLECTION_COLORS.red)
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
        <div
          className={styles.preview}
          style={{ color: collectionNameColor(color), background: collectionBackground(color) }}
        >
          <span aria-hidden>{emoji}</span>
          <span className={styles.previewName} {...nameTooltipAttributes(name)}>
            {name || 'Collection Name'}
          </span>
        </div>
        <TextField
          label="Name"
          autoFocus
          placeholder="e.g., Nature Landscapes"
          maxLength={longestName}
          value={name}
          onChange={(name) => change({ name })}
          onKeyDown={onEnter(save)}
          trailing={
            <span className={styles.counter}>
              {name.length}/{longestName}
            </span>
          }
        />
        <EmojiAndColorChoice emoji={emoji} color={color} onChange={change} />
      </div>
    </Dialog>
  )
}
