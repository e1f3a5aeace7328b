import { useEffect, useRef } from 'react'
import { ArrowUpRight } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { Picture } from '../../parts/Picture'
import { POPULAR_ITEMS } from './popularArtists'
import type { Suggestion } from './suggestions'
import styles from './SearchSuggestions.module.css'

interface SearchSuggestionsProps {
  id?: string
  isVisible: boolean
  onSelect(item: Suggestion): void
  /** The index of the highlighted suggestion, or -1. */
  activeIndex: number
  items?: readonly Suggestion[]
  header?: string
}

export const suggestionElementId = (listId: string, index: number) => `${listId}-${index}`

/** The list below the search box. The focus stays in the box, whose arrow keys move through the list. */
export function SearchSuggestions({
  id = 'search-suggestions',
  isVisible,
  onSelect,
  activeIndex,
  items = POPULAR_ITEMS,
  header = 'Popular Artists',
}: SearchSuggestionsProps) {
  const active = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    void active.current?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])

  if (!isVisible || items.length === 0) return null
  return (
    <div className={styles.panel} onMouseDown={(event) => event.preventDefault()}>
      <h2 className={styles.header}>{header}</h2>
      <div id={id} role="listbox" aria-label={header} className={styles.items}>
        {items.map((item, index) => (
          <button
            key={item.key}
            id={suggestionElementId(id, index)}
            ref={index === activeIndex ? active : null}
            type="button"
            role="option"
            aria-selected={index === activeIndex}
            tabIndex={-1}
            className={styles.item}
            style={{ animationDelay: `${index * 30}ms` }}
            onClick={() => onSelect(item)}
          >
            <span className={joinClassNames(styles.picture, !item.square && styles.round)} aria-hidden>
              {item.image ? <Picture eager src={item.image} alt="" /> : item.emoji || '🖼️'}
            </span>
            <span className={styles.texts}>
              <span className={styles.name}>{item.name}</span>
              {item.subtitle && <span className={styles.subtitle}>{item.subtitle}</span>}
            </span>
            <ArrowUpRight className={styles.arrow} aria-hidden />
          </button>
        ))}
      </div>
    </div>
  )
}
