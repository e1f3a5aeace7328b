import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'

interface RenameFieldProps {
  name: string
  label: string
  className?: string
  /** Called once, with the new name. Null if the user cancelled, or left the name unchanged or empty. */
  onDone(name: string | null): void
}

/**
 * A text field that takes the place of a name while the user edits it. Enter or a click elsewhere saves the new name,
 * Escape cancels.
 */
export function RenameField({ name, label, className, onDone }: RenameFieldProps) {
  const [text, setText] = useState(name)
  /**
   * True once `onDone` was called. Enter and Escape remove the field, which causes a blur event that must not call
   * `onDone` again.
   */
  const isDone = useRef(false)
  const finish = (isWanted: boolean) => {
    if (isDone.current) return
    isDone.current = true
    const typed = text.trim()
    onDone(isWanted && typed && typed !== name ? typed : null)
  }
  /**
   * Ends the editing after Enter or Escape. `isWanted` says whether the new name is saved. The field is then replaced
   * by a button with the name, and this button gets the focus.
   */
  const leave = (field: HTMLElement, isWanted: boolean) => {
    const place = field.parentElement
    flushSync(() => finish(isWanted))
    place?.querySelector('button')?.focus()
  }
  return (
    <input
      aria-label={label}
      className={className}
      autoFocus
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => finish(true)}
      onKeyDown={(event) => {
        if (event.key === 'Enter') {
          // Prevents the same key press from also clicking the button that gets the focus now. That would open the
          // field again.
          event.preventDefault()
          leave(event.currentTarget, true)
        }
        if (event.key === 'Escape') leave(event.currentTarget, false)
      }}
    />
  )
}
