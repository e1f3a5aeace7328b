import { useEffect, useRef } from 'react'
import { StepProgress, type StepProgressProps } from './StepProgress'
import styles from './SendCards.module.css'

interface PromptCardProps extends StepProgressProps {
  /** Nothing closes it now. */
  busy: boolean
  /** Asked for by Escape and by a press elsewhere. */
  onClose(): void
}

/** A card with a question that nobody has to answer. */
export function PromptCard({ busy, onClose, ...progress }: PromptCardProps) {
  const card = useRef<HTMLDivElement>(null)
  useFocusUnlessTyping(card)

  useEffect(() => {
    if (busy) return
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && !event.defaultPrevented && onClose()
    const onPress = ({ target }: PointerEvent) => !card.current?.contains(target as Node) && onClose()
    document.addEventListener('keydown', onKey)
    document.addEventListener('pointerdown', onPress)
    return () => {
      document.removeEventListener('keydown', onKey)
      document.removeEventListener('pointerdown', onPress)
    }
  }, [busy, onClose])

  return (
    <div ref={card} tabIndex={-1} className={styles.prompt}>
      <StepProgress {...progress} className={styles.card} current={1} total={1} complete />
    </div>
  )
}

/** The buttons are the next stop of the Tab key, but nobody loses the field that they are writing in. */
function useFocusUnlessTyping(element: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const before = document.activeElement
    const own = element.current
    if (!own || before?.matches('input, textarea, [contenteditable]')) return
    own.focus({ preventScroll: true })
    return () => {
      if (before instanceof HTMLElement && own.contains(document.activeElement)) before.focus()
    }
  }, [element])
}
