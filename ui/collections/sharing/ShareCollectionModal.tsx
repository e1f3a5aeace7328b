import { useEffect, useState } from 'react'
import { Check, Copy } from 'lucide-react'
import { systemWords } from '../../../shared/systemWords'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { TextField } from '../../parts/TextField'
import { defaultCollection } from '../records/libraryRecords'
import styles from './Sharing.module.css'

interface ShareCollectionModalProps {
  isOpen: boolean
  collectionName: string
  collectionEmoji?: string | null
  shareUrl: string
  /** Whether the collection has photos that only exist on this computer. The link doesn't show them. */
  hasOwnPhotos: boolean
  onClose(): void
}

export function ShareCollectionModal(props: ShareCollectionModalProps) {
  const { isOpen, collectionName, collectionEmoji, shareUrl, hasOwnPhotos, onClose } = props
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 2000)
    return () => clearTimeout(timer)
  }, [isCopied])

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(shareUrl)
      setCopied(true)
    } catch (error) {
      console.error('Failed to copy:', error)
    }
  }
  return (
    <Dialog
      isOpen={isOpen}
      size="small"
      title={`Share "${collectionName}"`}
      icon={<span className={styles.emoji}>{collectionEmoji || defaultCollection.emoji}</span>}
      onClose={onClose}
      actions={<Button onClick={onClose}>Done</Button>}
    >
      <p className={styles.text}>Anyone with this link can view your collection.</p>
      {hasOwnPhotos && (
        <p className={styles.text}>
          Your own photos stay on this {systemWords.computer}, so people with the link don&apos;t see them.
        </p>
      )}
      <TextField
        label="Link"
        hideLabel
        readOnly
        value={shareUrl}
        onChange={() => {}}
        onClick={(event) => event.currentTarget.select()}
        trailing={
          <Button small icon={isCopied ? <Check /> : <Copy />} onClick={() => void copy()}>
            {isCopied ? 'Copied' : 'Copy'}
          </Button>
        }
      />
    </Dialog>
  )
}
