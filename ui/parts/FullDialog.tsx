import { useRef, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { joinClassNames } from './joinClassNames'
import { useModalFocus } from './hooks/useModalFocus'
import { hasWindowButtonsInside } from '../window/computer'
import styles from './FullDialog.module.css'

interface FullDialogProps {
  label: string
  /** The bar at the top of the dialog. It covers the window's title bar. */
  header: ReactNode
  /** Called when the user presses Escape. Without this callback, Escape does nothing. */
  onEscape?(): void
  className?: string
  children: ReactNode
}

/** A dialog that fills the window, for tasks that need much room for pictures. */
export function FullDialog({ label, header, onEscape, className, children }: FullDialogProps) {
  const panel = useRef<HTMLDivElement>(null)
  useModalFocus(panel, true, onEscape)
  return createPortal(
    <div ref={panel} role="dialog" aria-modal aria-label={label} tabIndex={-1} className={styles.dialog}>
      <header
        className={joinClassNames(styles.header, hasWindowButtonsInside() && styles.besideWindowButtons)}
      >
        {header}
      </header>
      <div className={joinClassNames(styles.body, className)}>{children}</div>
    </div>,
    document.body,
  )
}
