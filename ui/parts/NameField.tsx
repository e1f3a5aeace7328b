import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'

interface NameFieldProps {
  name: string
  label: string
  className?: string
  /** Once: the new name, or null where the old one stays. */
  onDone(name: string | null): void
}

/** Takes the place of a name while it is being changed. Enter and leaving the field keep what was typed. */
export function NameField({ name, label, className, onDone }: NameFieldProps) {
  const [text, setText] = useState(name)
  /** Enter takes the field away, which then loses the focus: only the first of the two counts. */
  const isDone = useRef(false)
  const finish = (isWanted: boolean) => {
    if (isDone.current) return
    isDone.current = true
    const typed = text.trim()
    onDone(isWanted && typed && typed !== name ? typed : null)
  }
  /** By key, the focus goes on to the name that takes the field's place. */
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
        // These keys then belong to a Japanese or Chinese word that isn't finished.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') leave(event.currentTarget, true)
        if (event.key === 'Escape') leave(event.currentTarget, false)
      }}
    />
  )
}
