import type { Artwork } from '../../../shared/artwork'
import { catalogueOf } from '../../../shared/artwork/artworkReaders'

export type Selectable = Partial<Pick<Artwork, 'id' | 'original' | 'source'>>

/**
 * The selected items, with the keys from `selectionKeyOf`. JavaScript sorts these keys: whole numbers come first,
 * ascending, then the other keys in the order of selection. The object has no prototype, so that `in` finds only these
 * keys.
 */
export type Selection<T> = Readonly<Record<string, T & { checked: true }>>

/** Identifies an item in a selection. Works of two museums can have the same id, so the museum is part of the key. */
export function selectionKeyOf(item: Selectable): string {
  const id = String(item.id)
  const catalogue = catalogueOf(item)
  return catalogue ? `${catalogue}:${id}` : id
}

export const emptySelection: Selection<never> = Object.freeze(Object.create(null) as Record<string, never>)

function copySelection<T>(selection: Selection<T>): Record<string, T & { checked: true }> {
  return Object.assign(Object.create(null) as Record<string, never>, selection)
}

export function withItems<T extends Selectable>(selection: Selection<T>, items: readonly T[]): Selection<T> {
  const added = items.filter((item) => !(selectionKeyOf(item) in selection))
  if (!added.length) return selection
  const next = copySelection(selection)
  for (const item of added) next[selectionKeyOf(item)] = { ...item, checked: true }
  return next
}

export function withoutKeys<T>(selection: Selection<T>, keys: readonly string[]): Selection<T> {
  const removed = keys.filter((key) => key in selection)
  if (!removed.length) return selection
  const next = copySelection(selection)
  for (const key of removed) delete next[key]
  return next
}
