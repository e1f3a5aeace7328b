import { useState } from 'react'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { TextField } from '../../parts/TextField'
import styles from './WallSaved.module.css'

interface SaveNameDialogProps {
  isOpen: boolean
  title: string
  message?: string
  initialName?: string
  busy?: boolean
  /** Called with the trimmed name, which may be empty. */
  onConfirm(name: string): void
  onCancel(): void
}

/** Asks for the name of something that the user saves. */
export function SaveNameDialog({
  isOpen,
  title,
  message,
  initialName = '',
  busy = false,
  onConfirm,
  onCancel,
}: SaveNameDialogProps) {
  const [name, setName] = useState(initialName)
  const [begun, setBegun] = useState({ isOpen, initialName })
  if (begun.isOpen !== isOpen || begun.initialName !== initialName) {
    setBegun({ isOpen, initialName })
    if (isOpen) setName(initialName)
  }
  const confirm = () => {
    if (!busy) onConfirm(name.trim())
  }
  const cancel = () => {
    if (!busy) onCancel()
  }
  return (
    <Dialog
      isOpen={isOpen}
      size="small"
      title={title}
      onClose={cancel}
      actions={
        <>
          <Button disabled={busy} onClick={cancel}>
            Cancel
          </Button>
          <Button variant="primary" busy={busy} onClick={confirm}>
            {busy ? 'Saving…' : 'Save'}
          </Button>
        </>
      }
    >
      {message && <p className={styles.message}>{message}</p>}
      <TextField
        autoFocus
        label="Name"
        hideLabel
        maxLength={120}
        placeholder="Evening, Monet set, Christmas"
        value={name}
        onChange={setName}
        onKeyDown={onEnter(confirm)}
      />
    </Dialog>
  )
}
