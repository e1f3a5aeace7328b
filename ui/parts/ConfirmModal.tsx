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
  onConfirm(): void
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
          <Button variant={confirmVariant} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <p className={styles.message}>{message}</p>
    </Dialog>
  )
}
