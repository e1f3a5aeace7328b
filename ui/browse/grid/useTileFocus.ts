import { useState, type FocusEvent, type KeyboardEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { pictureIndexBelow, type ColumnLayout } from './layout/columnLayout'

/** The list index of the picture to which an element belongs, or -1. */
export function tileIndexOf(target: EventTarget): number {
  const tile = target instanceof Element && target.closest<HTMLElement>('[data-place]')
  return tile ? Number(tile.dataset.place) : -1
}

/**
 * Keyboard control of the grid. The Tab key visits each picture and its actions, the arrow keys only the pictures. The
 * picture with the focus stays rendered even when it is scrolled out of view.
 */
export function useTileFocus(
  grid: RefObject<HTMLElement | null>,
  keys: readonly string[],
  layout: ColumnLayout,
) {
  const [focused, setFocused] = useState<string | null>(null)

  const focusOn = (place: number | undefined) => {
    const key = keys[place ?? -1]
    if (key === undefined) return
    flushSync(() => setFocused(key))
    grid.current?.querySelector<HTMLElement>(`[data-place="${place}"] [data-id]`)?.focus()
  }

  return {
    handlers: {
      onFocus: ({ target }: FocusEvent) => setFocused(keys[tileIndexOf(target)] ?? null),
      onBlur: ({ relatedTarget }: FocusEvent) =>
        relatedTarget && !grid.current?.contains(relatedTarget) && setFocused(null),
      onKeyDown(event: KeyboardEvent) {
        const place = tileIndexOf(event.target)
        const next = {
          ArrowLeft: () => place - 1,
          ArrowRight: () => place + 1,
          ArrowUp: () => pictureIndexBelow(layout, place, -1),
          ArrowDown: () => pictureIndexBelow(layout, place, 1),
          Home: () => 0,
          End: () => keys.length - 1,
        }[event.key]
        if (place < 0 || !next || event.altKey || event.defaultPrevented) return
        event.preventDefault()
        focusOn(next())
      },
    },
    withFocused(places: number[]): number[] {
      const place = focused === null ? -1 : keys.indexOf(focused)
      return place < 0 || places.includes(place) ? places : [...places, place].sort((a, b) => a - b)
    },
  }
}
