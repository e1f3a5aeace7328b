/*
 * Renders the title bar's search box with its suggestions, and turns what the user types or
 * chooses into navigation. The text has two sources: typing, and the router state of each new
 * place, which is copied into the box once. A blank box offers the popular artists, other text the
 * suggestions found for it. Whether the list is open and which item is highlighted are kept apart
 * from the text, and the two hooks at the end close the list on events from outside the box.
 */
import { useCallback, useEffect, useRef, useState, type KeyboardEvent, type RefObject } from 'react'
import { Search, X } from 'lucide-react'
import { useLocation } from 'react-router'
import { SearchSuggestions, suggestionElementId } from '../../browse/suggestions/SearchSuggestions'
import { POPULAR_ITEMS } from '../../browse/suggestions/popularArtists'
import type { Suggestion } from '../../browse/suggestions/suggestions'
import { useSearchSuggestions } from '../../browse/suggestions/useSearchSuggestions'
import { IconButton } from '../../parts/IconButton'
import { isCommandWithLetter } from '../../parts/isCommandWithLetter'
import { isDialogOpen } from '../../parts/isDialogOpen'
import { systemWords } from '../../../shared/systemWords'
import { useGo } from '../../window/history/navigation'
import { titleBarSuggestionRoute } from './titleBarSuggestionRoute'
import styles from './GlobalSearch.module.css'

const listId = 'search-suggestions'

interface GlobalSearchProps {
  /**
   * The part of the title bar that contains the search. A click outside this part closes the suggestions, and so does
   * moving the focus out of it.
   */
  staysOpenWithin: RefObject<HTMLElement | null>
}

export function GlobalSearch({ staysOpenWithin }: GlobalSearchProps) {
  const { key, pathname, state } = useLocation()
  const go = useGo()
  const box = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState('')
  const [isOpen, setOpen] = useState(false)
  const [activeIndex, setActiveIndex] = useState(-1)
  const { items: found, load } = useSearchSuggestions(query)

  const [seenPlace, setSeenPlace] = useState<string | null>(null)
  // Adjusts the text during rendering, which React repeats at once, instead of in an effect that
  // would first show the old text. The location's key differs for each navigation, so the same
  // query is applied again if it is searched twice. The initial null makes the first render take
  // its query too. A place with neither `query` nor `clear` leaves the text alone.
  if (seenPlace !== key) {
    setSeenPlace(key)
    if (typeof state?.query === 'string') setQuery(state.query)
    else if (state?.clear) setQuery('')
  }

  const isBlank = query.trim() === ''
  const items = isBlank ? POPULAR_ITEMS : found

  const openSuggestions = () => {
    // The index is a position in `items`, which change with the text. Without the reset, Enter
    // could choose an item that the user never highlighted.
    setActiveIndex(-1)
    setOpen(true)
  }
  const closeAndBlur = () => {
    setOpen(false)
    setActiveIndex(-1)
    box.current?.blur()
  }

  const changeQuery = (text: string) => {
    setQuery(text)
    openSuggestions()
    // Only the search screen has a search to clear. If its state already says `clear`, emptying
    // the box again doesn't navigate a second time.
    if (text === '' && pathname === '/search' && !state?.clear) {
      go('/search', { state: { clear: true } })
    }
  }

  const openSuggestion = (item: Suggestion) => {
    closeAndBlur()
    // An item without a type is a plain search term, so its name becomes the text. For other items
    // the typed text stays in the box.
    if (!item.type) setQuery(item.name)
    const [path, state] = titleBarSuggestionRoute(item)
    go(path, { state })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const { length } = isOpen ? items : []
    // `close` hides the list but keeps `activeIndex`, so a closed list must not offer its old item
    // to Enter.
    const active = isOpen ? items[activeIndex] : undefined
    if (event.key === 'Enter') {
      event.preventDefault()
      if (active) openSuggestion(active)
      else if (!isBlank) {
        // Leaves the box, because the suggestions would open again whenever the window or a closed dialog gives the
        // focus back to it.
        closeAndBlur()
        go('/search', { state: { query: query.trim() } })
      }
    } else if (length > 0 && event.key === 'ArrowDown') {
      // Keeps the text cursor from jumping to the end of the text.
      event.preventDefault()
      // From -1, where nothing is highlighted, this gives 0. With 5 items, 4 leads back to 0.
      setActiveIndex((activeIndex + 1) % length)
    } else if (length > 0 && event.key === 'ArrowUp') {
      event.preventDefault()
      // Both -1 and 0 lead to the last item, which is 4 if there are 5.
      setActiveIndex(activeIndex <= 0 ? length - 1 : activeIndex - 1)
    }
  }

  // Keeps the same identity across renders, so that the effects of both hooks don't remove and add
  // their listeners each time.
  const close = useCallback(() => setOpen(false), [])
  useSearchKeys(box, close)
  useCloseOnClickElsewhere(staysOpenWithin, isOpen, close)

  return (
    <div role="search" className={styles.search}>
      <div className={styles.box}>
        <Search aria-hidden />
        <input
          ref={box}
          type="text"
          role="combobox"
          aria-label="Search art, artists and collections"
          aria-autocomplete="list"
          aria-expanded={isOpen && items.length > 0}
          aria-controls={listId}
          aria-activedescendant={activeIndex >= 0 ? suggestionElementId(listId, activeIndex) : undefined}
          placeholder="Search art, artists and collections"
          spellCheck={false}
          value={query}
          onChange={(event) => changeQuery(event.target.value)}
          onFocus={() => {
            // Opens the list with the items at hand, without waiting for `load`.
            openSuggestions()
            void load()
          }}
          onKeyDown={onKeyDown}
        />
        {query ? (
          <IconButton
            small
            label="Clear search"
            icon={<X />}
            onClick={() => {
              changeQuery('')
              // The button disappears once the text is empty, and the focus would be lost with it.
              box.current?.focus()
            }}
          />
        ) : (
          <span className={styles.hint} aria-hidden>
            Search <kbd>{systemWords.ctrlKey}</kbd>
            <kbd>K</kbd>
          </span>
        )}
      </div>
      <div className={styles.suggestions}>
        <SearchSuggestions
          id={listId}
          isVisible={isOpen}
          items={items}
          activeIndex={activeIndex}
          header={isBlank ? 'Popular Artists' : 'Collections'}
          onSelect={openSuggestion}
        />
      </div>
    </div>
  )
}

/** Ctrl+K (on macOS ⌘K) puts the focus into the search box, and Escape leaves the box, wherever the focus is. */
function useSearchKeys(box: RefObject<HTMLInputElement | null>, close: () => void) {
  useEffect(() => {
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (isCommandWithLetter(event, 'k')) {
        // Comes before the check for a dialog, so that the browser's own action for this shortcut
        // is suppressed in both cases.
        event.preventDefault()
        // While a dialog is open, the shortcut does nothing, so that the focus stays in the dialog.
        if (isDialogOpen()) return
        box.current?.focus()
        // Selects the text of the last search, so that typing replaces it.
        box.current?.select()
      } else if (event.key === 'Escape') {
        // The box has no blur handler, so blurring alone would leave the list open.
        box.current?.blur()
        close()
      }
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [box, close])
}

/** Closes the open suggestions when the user clicks outside `area` or moves the focus out of it. */
function useCloseOnClickElsewhere(area: RefObject<HTMLElement | null>, isOpen: boolean, close: () => void) {
  useEffect(() => {
    if (!isOpen) return
    const onElsewhere = ({ target }: Event) => {
      if (target instanceof Node && !area.current?.contains(target)) close()
    }
    document.addEventListener('mousedown', onElsewhere)
    // Covers moves by keyboard, which cause no mousedown. Unlike "focus", "focusin" bubbles up to
    // the document.
    document.addEventListener('focusin', onElsewhere)
    return () => {
      document.removeEventListener('mousedown', onElsewhere)
      document.removeEventListener('focusin', onElsewhere)
    }
  }, [area, isOpen, close])
}
