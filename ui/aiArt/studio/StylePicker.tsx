import { useEffect, useRef, type ComponentProps, type RefObject } from 'react'
import { X } from 'lucide-react'
import { IconButton } from '../../parts/IconButton'
import { StyleGrid } from './StyleGrid'
import styles from './StylePicker.module.css'

interface StylePickerProps extends ComponentProps<typeof StyleGrid> {
  /** The button that opens and closes this panel. */
  chip: RefObject<HTMLButtonElement | null>
  onClose(): void
}

/**
 * A panel that covers a part of the screen and shows all styles. It closes when the user chooses a style, clicks
 * elsewhere or presses Escape.
 */
export function StylePicker({ chip, onClose, onChoose, ...grid }: StylePickerProps) {
  const panel = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  useEffect(() => {
    close.current = onClose
  })

  useEffect(() => {
    const cards = panel.current?.querySelectorAll<HTMLElement>('button[aria-pressed]') ?? []
    const first = [...cards].find((card) => card.ariaPressed === 'true') ?? cards[0]
    first?.focus({ preventScroll: true })
    first?.scrollIntoView?.({ block: 'nearest' })

    const onPress = ({ target }: PointerEvent) => {
      // Ignores clicks in the panel and on the button that toggles it. If the panel closed before the button gets the
      // click, the button would open the panel again.
      if ([panel.current, chip.current].some((part) => part?.contains(target as Node))) return
      close.current()
    }
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      event.preventDefault()
      close.current()
      chip.current?.focus()
    }
    document.addEventListener('pointerdown', onPress)
    document.addEventListener('keydown', onKey)
    return () => {
      document.removeEventListener('pointerdown', onPress)
      document.removeEventListener('keydown', onKey)
    }
  }, [chip])

  return (
    <div ref={panel} role="dialog" aria-label="Choose a style" className={styles.picker}>
      <header className={styles.header}>
        <h2>Choose a style</h2>
        <IconButton
          small
          label="Close"
          icon={<X />}
          onClick={() => {
            onClose()
            chip.current?.focus()
          }}
        />
      </header>
      <div className={styles.body}>
        <StyleGrid
          {...grid}
          onChoose={(id) => {
            onChoose(id)
            chip.current?.focus()
          }}
        />
      </div>
    </div>
  )
}
