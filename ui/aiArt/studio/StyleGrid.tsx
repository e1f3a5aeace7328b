/*
 * Renders the offered styles as cards, grouped into titled sections, and reports a click through
 * `onChoose`. It keeps no state of its own: the highlighted card follows `chosen`, and the covers
 * follow `examples` and `mode`.
 */
import { Check } from 'lucide-react'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import { joinClassNames } from '../../parts/joinClassNames'
import { Picture } from '../../parts/Picture'
import type { AiExample, AiStyle } from '../aiArtApi'
import { styleSampleUrl } from './styleExamples'
import styles from './StyleGrid.module.css'

interface StyleGridProps {
  styles: readonly AiStyle[]
  examples: readonly AiExample[]
  mode: PaintingMode
  chosen: string | null
  onChoose(id: string): void
}

/**
 * The order here is the order on the screen. A style whose `group` matches neither entry isn't
 * shown.
 */
const sections = [
  { group: 'style', title: 'Styles' },
  { group: 'artist', title: 'In the manner of' },
] as const

/** All styles with their sample pictures. Styles that imitate an artist have a section of their own. */
export function StyleGrid({ styles: offered, examples, mode, chosen, onChoose }: StyleGridProps) {
  return sections.map(({ group, title }) => {
    const list = offered.filter((style) => style.group === group)
    // Without this, a group that has no styles would leave a title above an empty grid.
    if (list.length === 0) return null
    return (
      <section key={group} className={styles.section}>
        <h3>{title}</h3>
        <div className={styles.grid}>
          {list.map(({ id, label, imageUrl }) => {
            const cover = styleSampleUrl(examples, id, mode)
            const isChosen = id === chosen
            return (
              <button
                key={id}
                type="button"
                aria-pressed={isChosen}
                className={joinClassNames(styles.card, isChosen && styles.chosen)}
                onClick={() => onChoose(id)}
              >
                {cover && <Picture src={cover} alt="" aspect={16 / 9} className={styles.cover} />}
                <span className={styles.name}>
                  {imageUrl && <img src={imageUrl} alt="" />}
                  <span>{label}</span>
                  {isChosen && <Check aria-hidden />}
                </span>
              </button>
            )
          })}
        </div>
      </section>
    )
  })
}
