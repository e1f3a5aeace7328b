import { useState } from 'react'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { TextField } from '../../parts/TextField'
import { NameRefused } from './publicationFailure'
import {
  whyCollectionCannotBePublished,
  whyNameCannotBePublished,
  type PublicationAttempt,
} from './publishingRules'
import styles from './Sharing.module.css'

interface PublishCollectionModalProps extends PublicationAttempt {
  isOpen: boolean
  isPublishing: boolean
  /** Publishes the collection under this name. Throws `NameRefused` if the server requires another name. */
  onPublish(name: string): Promise<void>
  onClose(): void
}

const hint = 'Other Frame owners can browse and save this collection.'

export function PublishCollectionModal({ isOpen, onClose, ...rest }: PublishCollectionModalProps) {
  return (
    <Dialog isOpen={isOpen} size="small" title="Publish this collection" onClose={onClose}>
      <PublishForm key={rest.collection.id} {...rest} onClose={onClose} />
    </Dialog>
  )
}

interface Typed {
  name: string
  /** The collection's stored name when the user began to type. If it changes, the field shows the new stored name. */
  storedName: string
  /** The server's reason for refusing the name. Null if the server hasn't refused it. */
  refusal: string | null
}

function PublishForm(props: Omit<PublishCollectionModalProps, 'isOpen'>) {
  const { collection, isPublishing, onPublish, onClose } = props
  const known = collection.name
  const [{ name, storedName, refusal }, setState] = useState<Typed>({
    name: known,
    storedName: known,
    refusal: null,
  })
  // The stored name can change while the dialog is open, because publishing saves the typed name before the server
  // checks it. The field then shows the stored name.
  if (storedName !== known) setState({ name: known, storedName: known, refusal: null })
  // While publishing, the dialog doesn't say why the collection can't be published. Without this, it would say for a
  // moment that the collection is already published.
  const blocker = isPublishing ? null : whyCollectionCannotBePublished(props)
  const nameProblem = whyNameCannotBePublished(name)
  const canPublish = blocker === null && nameProblem === null && !isPublishing

  const publish = async () => {
    if (!canPublish) return
    try {
      await onPublish(name.replace(/\s+/g, ' ').trim())
    } catch (error) {
      if (!(error instanceof NameRefused)) throw error
      const { message } = error
      setState((typed) => ({ ...typed, refusal: message }))
    }
  }
  return (
    <>
      <p className={styles.text}>
        {hint} Choose a name that helps them discover it. You can unpublish anytime.
      </p>
      <TextField
        label="Name"
        placeholder="Give it a name"
        maxLength={60}
        value={name}
        disabled={blocker !== null || isPublishing}
        onChange={(text) => setState({ name: text, storedName, refusal: null })}
        onKeyDown={onEnter(publish)}
        error={blocker ?? refusal ?? nameProblem}
        hint={hint}
        trailing={<span className={styles.counter}>{name.length}/60</span>}
      />
      <div className={styles.actions}>
        <Button disabled={isPublishing} onClick={onClose}>
          Not now
        </Button>
        <Button variant="primary" busy={isPublishing} disabled={!canPublish} onClick={() => void publish()}>
          {isPublishing ? 'Publishing...' : 'Publish'}
        </Button>
      </div>
    </>
  )
}
