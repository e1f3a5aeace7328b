import { useEffect, useRef, useState } from 'react'
import { EmojiAndColorChoice } from '../../collections/form/EmojiAndColorChoice'
import { Button } from '../../parts/Button'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import type { SceneLook as Look } from '../sceneLook'
import styles from './SceneComposer.module.css'

interface EmojiAndColorButtonProps extends Look {
  /** True if the user has chosen the emoji or the colour. */
  picked: boolean
  onChange(look: Partial<Look>): void
  /** Returns to the emoji and colour that are derived from the name. */
  onReset(): void
}

/** A scene's emoji on its colour. A click opens a small panel where both can be changed. */
export function EmojiAndColorButton({ emoji, color, picked, onChange, onReset }: EmojiAndColorButtonProps) {
  const [isOpen, setOpen] = useState(false)
  const place = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    if (!isOpen) return
    const press = (event: PointerEvent) => {
      if (!event.composedPath().includes(place.current!)) setOpen(false)
    }
    const key = (event: KeyboardEvent) => {
      if (event.key === 'Escape') setOpen(false)
    }
    window.addEventListener('pointerdown', press, true)
    window.addEventListener('keydown', key)
    return () => {
      window.removeEventListener('pointerdown', press, true)
      window.removeEventListener('keydown', key)
    }
  }, [isOpen])

  const label = 'Scene emoji and color'
  return (
    <span ref={place} className={styles.look}>
      <button
        type="button"
        aria-label={label}
        aria-expanded={isOpen}
        className={styles.emoji}
        style={{ background: `color-mix(in srgb, ${color} 45%, var(--color-wall))` }}
        onClick={() => setOpen(!isOpen)}
        {...tooltipAttributes('Emoji and color')}
      >
        {emoji}
      </button>
      {isOpen && (
        <div role="dialog" aria-label={label} className={styles.popover}>
          <EmojiAndColorChoice emoji={emoji} color={color} onChange={onChange} />
          {picked && (
            <Button small variant="quiet" onClick={onReset}>
              Match the name again
            </Button>
          )}
        </div>
      )}
    </span>
  )
}
