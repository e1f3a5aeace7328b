import { useState } from 'react'
import { TriangleAlert } from 'lucide-react'
import { Button } from './Button'
import { Dialog } from './Dialog'
import styles from './ConfirmModal.module.css'

interface ConfirmModalProps {
  isOpen: boolean
  title: string
  message: string
  confirmLabel: string
  /** "danger" is for actions that the user could regret, such as deleting. */
  confirmVariant?: 'primary' | 'danger'
  /** If this returns a promise, the button is busy until it settles, so a second click doesn't repeat the work. */
  onConfirm(): unknown
  onCancel(): void
}

/**
 * Asks the user to confirm an action. Escape does nothing and "Cancel" has the focus, so that nobody answers by
 * accident.
 */
export function ConfirmModal({
  isOpen,
  title,
  message,
  confirmLabel,
  confirmVariant = 'primary',
  onConfirm,
  onCancel,
}: ConfirmModalProps) {
  return (
    <Dialog
      isOpen={isOpen}
      size="small"
      title={title}
      icon={confirmVariant === 'danger' && <TriangleAlert className={styles.warning} aria-hidden />}
      ignoreEscape
      onClose={onCancel}
      actions={
        <>
          <Button autoFocus onClick={onCancel}>
            Cancel
          </Button>
          <ConfirmButton variant={confirmVariant} label={confirmLabel} onConfirm={onConfirm} />
        </>
      }
    >
      <p className={styles.message}>{message}</p>
    </Dialog>
  )
}

/**
 * A component of its own, so that its state starts again each time the dialog opens. Otherwise, the button could still
 * be busy with the work of the previous question.
 */
function ConfirmButton({
  variant,
  label,
  onConfirm,
}: Pick<ConfirmModalProps, 'onConfirm'> & { variant: 'primary' | 'danger'; label: string }) {
  const [isBusy, setBusy] = useState(false)
  const confirm = async () => {
    setBusy(true)
    try {
      await onConfirm()
    } finally {
      setBusy(false)
    }
  }
  return (
    <Button variant={variant} busy={isBusy} onClick={() => void confirm()}>
      {label}
    </Button>
  )
}
