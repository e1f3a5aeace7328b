import { useEffect, useLayoutEffect, useRef } from 'react'
import { StepProgress, type StepProgressProps } from './StepProgress'
import styles from './SendCards.module.css'

/**
 * A second click within this time is part of a double-click. So it neither closes the card that the first click has
 * opened, nor repeats a send.
 */
export const doubleClickMs = 500

interface PromptCardProps extends StepProgressProps {
  /** While true, Escape and clicks outside the card don't close it. */
  staysOpen: boolean
  /** Closes the card. Called for the Escape key and for a click outside the card. */
  onClose(): void
}

/** A card with a question that the user can ignore. */
export function PromptCard({ staysOpen, onClose, ...progress }: PromptCardProps) {
  const card = useRef<HTMLDivElement>(null)
  useFocusUnlessTyping(card)

  // This is a layout effect, because a normal effect runs a moment after `staysOpen` has changed. In that moment,
  // Escape could still close the card.
  useLayoutEffect(() => {
    if (staysOpen) return
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      // Prevents Escape from also clearing the selection.
      event.preventDefault()
      onClose()
    }
    const opened = Date.now()
    const onPress = ({ target }: PointerEvent) =>
      Date.now() > opened + doubleClickMs && !card.current?.contains(target as Node) && onClose()
    document.addEventListener('keydown', onKey)
    document.addEventListener('pointerdown', onPress)
    return () => {
      document.removeEventListener('keydown', onKey)
      document.removeEventListener('pointerdown', onPress)
    }
  }, [staysOpen, onClose])

  return (
    <div ref={card} tabIndex={-1} className={styles.prompt}>
      <StepProgress {...progress} className={styles.card} current={1} total={1} complete />
    </div>
  )
}

/**
 * Focuses the card, so that Tab leads to its buttons. When the card closes, the element that had the focus before gets
 * it back. If the user is typing in a text field, that field keeps the focus.
 */
function useFocusUnlessTyping(element: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const before = document.activeElement
    const own = element.current
    if (!own || before?.matches('input, textarea, [contenteditable]')) return
    own.focus({ preventScroll: true })
    return () => {
      // The card has been removed from the page already, and the focus with it.
      if (document.activeElement === document.body && before instanceof HTMLElement)
        before.focus({ preventScroll: true })
    }
  }, [element])
}
