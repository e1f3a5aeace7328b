import { useState } from 'react'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { TextField } from '../../parts/TextField'
import { collectionHasDesktopOnlyImages } from '../collectionDisplayImages'
import { publishErrorMessage, missingPublishRequirements, whyNameCannotBePublished } from './publishingRules'
import type { UserCollection } from '../userCollection'
import { NameRefused } from './publicationFailure'
import styles from './Sharing.module.css'

interface PublishCollectionModalProps {
  isOpen: boolean
  collection: UserCollection | null
  isAuthenticated: boolean
  isEmailVerified: boolean
  /** The number of the collection's pictures on the account. */
  imageCount: number
  isPublishing: boolean
  /** Publishes the collection under this name. Throws `NameRefused` if the server requires another name. */
  onPublish(name: string): Promise<void>
  onClose(): void
}

const hint = 'Other Frame owners can browse and save this collection.'

export function PublishCollectionModal({ isOpen, onClose, ...rest }: PublishCollectionModalProps) {
  return (
    <Dialog isOpen={isOpen} size="small" title="Publish this collection" onClose={onClose}>
      <PublishForm key={rest.collection?.id} {...rest} onClose={onClose} />
    </Dialog>
  )
}

interface Typed {
  name: string
  /** The stored name with which the field began. If the stored name changes, the field shows the new one. */
  storedName: string
  /** The server's reason for refusing the name. Null if the server hasn't refused it. */
  refusal: string | null
}

function PublishForm(props: Omit<PublishCollectionModalProps, 'isOpen'>) {
  const { collection, isPublishing, onPublish, onClose } = props
  const known = collection?.name ?? ''
  const [{ name, storedName, refusal }, setState] = useState<Typed>({
    name: known,
    storedName: known,
    refusal: null,
  })
  // The stored name can change while the dialog is open, because publishing saves the typed name before the server
  // checks it. The field then shows the stored name.
  if (storedName !== known) setState({ name: known, storedName: known, refusal: null })
  // While publishing, the dialog doesn't say why the collection can't be published. It would otherwise say for a moment
  // that the collection is already published.
  const blocker = isPublishing ? null : blockerOf(props)
  const nameProblem = whyNameCannotBePublished(name)

  const publish = async () => {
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
        error={blocker ?? refusal ?? nameProblem}
        hint={hint}
        trailing={<span className={styles.counter}>{name.length}/60</span>}
      />
      <div className={styles.actions}>
        <Button disabled={isPublishing} onClick={onClose}>
          Not now
        </Button>
        <Button
          variant="primary"
          busy={isPublishing}
          disabled={blocker !== null || nameProblem !== null}
          onClick={() => void publish()}
        >
          {isPublishing ? 'Publishing...' : 'Publish'}
        </Button>
      </div>
    </>
  )
}

const missing = { login: 'Sign in before publishing.', email: 'email_not_verified', images: 'too_few_images' }

/** Says why the collection can't be published. Null if it can, or if only its name must be changed. */
function blockerOf({
  collection,
  isAuthenticated,
  isEmailVerified,
  imageCount,
}: Omit<PublishCollectionModalProps, 'isOpen'>): string | null {
  if (!collection) return 'This collection is no longer available.'
  if (collection.isPublic) return 'This collection is already published.'
  if (collection.isLocalOnly) return 'Save this collection to your account before publishing.'
  if (collection.isProtected) return publishErrorMessage('favorites_not_publishable')
  const [first] = missingPublishRequirements({ isAuthenticated, isEmailVerified, imageCount })
  if (first) return first === 'login' ? missing.login : publishErrorMessage(missing[first])
  if (collection.moderationStatus === 'hidden') return publishErrorMessage('hidden_by_moderation')
  if (collection.moderationStatus === 'pending_review') return publishErrorMessage('pending_review')
  return collectionHasDesktopOnlyImages(collection)
    ? publishErrorMessage('local_images_not_publishable')
    : null
}
