import { useId, useRef, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { X } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import { IconButton } from './IconButton'
import { useDelayedNull } from './hooks/useDelayedNull'
import { useModalFocus } from './hooks/useModalFocus'
import styles from './Dialog.module.css'

interface DialogProps {
  isOpen: boolean
  title: string
  /**
   * Called when the user clicks the close button or the backdrop, or presses Escape. The dialog stays open until
   * `isOpen` is false.
   */
  onClose(): void
  /** Called instead of `onClose` when the user clicks the backdrop. */
  onBackdropClick?(): void
  /** True if Escape must not close the dialog, so that nobody answers an important question by accident. */
  ignoreEscape?: boolean
  closeLabel?: string
  size?: 'small' | 'medium' | 'large'
  /** Shown above the title. */
  icon?: ReactNode
  /** A picture to the left of the dialog's texts, as large as the window allows. */
  beside?: ReactNode
  /** The buttons at the bottom. The one that confirms or continues comes last. */
  actions?: ReactNode
  children?: ReactNode
}

/** A dialog for a question or a small task. When it opens, the child with `autoFocus` gets the focus. */
export function Dialog({ isOpen, ...props }: DialogProps) {
  const shown = useDelayedNull(isOpen ? props : null, 200)
  return shown && createPortal(<Panel {...shown} isLeaving={!isOpen} />, document.body)
}

function Panel({
  isLeaving,
  title,
  onClose,
  onBackdropClick = onClose,
  ignoreEscape,
  closeLabel = 'Close',
  size = 'medium',
  icon,
  beside,
  actions,
  children,
}: Omit<DialogProps, 'isOpen'> & { isLeaving: boolean }) {
  const panel = useRef<HTMLDivElement>(null)
  const titleId = useId()
  // True if the mouse button was pressed on the backdrop. If it was pressed in the dialog and released on the backdrop,
  // for example while selecting text, the dialog stays open. It also stays open if the click closes a list of options,
  // which has the focus.
  const isPressed = useRef(false)
  useModalFocus(panel, !isLeaving, ignoreEscape ? undefined : onClose)

  return (
    <div
      className={joinClassNames(styles.backdrop, isLeaving && styles.leaving)}
      onPointerDown={({ target, currentTarget }) => {
        const isInOptions = document.activeElement instanceof HTMLOptionElement
        isPressed.current = target === currentTarget && !isInOptions
      }}
      onClick={(event) => isPressed.current && event.target === event.currentTarget && onBackdropClick()}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal
        aria-labelledby={titleId}
        tabIndex={-1}
        className={joinClassNames(styles.panel, beside ? styles.besidePicture : styles[size])}
      >
        {beside && <div className={styles.beside}>{beside}</div>}
        <IconButton label={closeLabel} icon={<X />} className={styles.close} onClick={onClose} />
        <header className={styles.header}>
          {icon}
          <h2 id={titleId}>{title}</h2>
        </header>
        {children && <div className={styles.body}>{children}</div>}
        {actions && <footer className={styles.actions}>{actions}</footer>}
      </div>
    </div>
  )
}
