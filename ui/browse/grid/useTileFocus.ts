import { useState, type FocusEvent, type KeyboardEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { findAncestor } from '../../parts/grid/geometry'
import { stepDown, type ColumnLayout } from './columnLayout'

/** The place in the list of the picture that an element belongs to; -1 for none. */
export function placeOf(target: EventTarget, ids: readonly string[]): number {
  const isTile = (element: Element) => element.matches('[data-zoom-item]')
  const tile = target instanceof Element && findAncestor(target, isTile)
  const id = tile && tile.querySelector<HTMLElement>('[data-id]')?.dataset.id
  return id ? ids.indexOf(id) : -1
}

/**
 * The Tab key goes from picture to picture, by way of their actions; the arrow keys are shorter. The picture with the
 * focus exists even when it has been scrolled away.
 */
export function useTileFocus(
  grid: RefObject<HTMLElement | null>,
  ids: readonly string[],
  layout: ColumnLayout,
) {
  const [focused, setFocused] = useState<string | null>(null)

  const focusOn = (place: number | undefined) => {
    const id = ids[place ?? -1]
    if (id === undefined) return
    flushSync(() => setFocused(id))
    grid.current?.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`)?.focus()
  }

  return {
    handlers: {
      onFocus: ({ target }: FocusEvent) => setFocused(ids[placeOf(target, ids)] ?? null),
      onBlur: ({ relatedTarget }: FocusEvent) =>
        relatedTarget && !grid.current?.contains(relatedTarget) && setFocused(null),
      onKeyDown(event: KeyboardEvent) {
        const place = placeOf(event.target, ids)
        const next = {
          ArrowLeft: () => place - 1,
          ArrowRight: () => place + 1,
          ArrowUp: () => stepDown(layout, place, -1),
          ArrowDown: () => stepDown(layout, place, 1),
          Home: () => 0,
          End: () => ids.length - 1,
        }[event.key]
        if (place < 0 || !next || event.defaultPrevented) return
        event.preventDefault()
        focusOn(next())
      },
    },
    withFocused(places: number[]): number[] {
      const place = focused === null ? -1 : ids.indexOf(focused)
      return place < 0 || places.includes(place) ? places : [...places, place].sort((a, b) => a - b)
    },
  }
}
