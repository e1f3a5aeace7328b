import { useState } from 'react'
import { Check } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { Tabs } from '../../parts/Tabs'
import { collectionColorSwatches, collectionEmojiCategories } from './collectionLook'
import styles from './EmojiAndColorChoice.module.css'

interface EmojiAndColorChoiceProps {
  emoji: string
  color: string
  /** Called with the value that the user has just chosen: an emoji or a colour. */
  onChange(look: { emoji?: string; color?: string }): void
}

/** Lets the user choose a colour and an emoji, for example for a collection. */
export function EmojiAndColorChoice({ emoji, color, onChange }: EmojiAndColorChoiceProps) {
  const [category, setCategory] = useState(collectionEmojiCategories[0]!)
  return (
    <>
      <div role="group" aria-label="Color" className={styles.group}>
        <span className={styles.label}>Color</span>
        <div className={styles.colors}>
          {collectionColorSwatches.map((swatch) => (
            <button
              key={swatch}
              type="button"
              aria-label={swatch}
              aria-pressed={swatch === color}
              style={{ background: swatch }}
              onClick={() => onChange({ color: swatch })}
            >
              {swatch === color && <Check aria-hidden />}
            </button>
          ))}
        </div>
      </div>
      <div role="group" aria-label="Emoji" className={styles.group}>
        <span className={styles.label}>Emoji</span>
        <Tabs
          small
          label="Kind of emoji"
          value={category.key}
          options={collectionEmojiCategories.map(({ key, label }) => ({ value: key, label }))}
          onChange={(key) => setCategory(collectionEmojiCategories.find((each) => each.key === key)!)}
        />
        <div className={styles.emoji}>
          {category.emoji.map((each) => (
            <button
              key={each}
              type="button"
              aria-pressed={each === emoji}
              className={joinClassNames(each === emoji && styles.chosen)}
              onClick={() => onChange({ emoji: each })}
            >
              {each}
            </button>
          ))}
        </div>
      </div>
    </>
  )
}
