export interface Selectable {
  id?: string | number | null
  image_id?: string | number | null
}

/**
 * The selected items by id, in the order of JavaScript's object keys: whole numbers first, ascending, then the other
 * ids in the order of selection. It has no prototype, so that `in` finds only ids.
 */
export type Selection<T> = Readonly<Record<string, T & { checked: true }>>

export const idOf = (item: Selectable) => String(item.id ?? item.image_id)

export const emptySelection: Selection<never> = Object.freeze(Object.create(null) as Record<string, never>)

function copy<T>(selection: Selection<T>): Record<string, T & { checked: true }> {
  return Object.assign(Object.create(null) as Record<string, never>, selection)
}

export function withItems<T extends Selectable>(selection: Selection<T>, items: readonly T[]): Selection<T> {
  const added = items.filter((item) => !(idOf(item) in selection))
  if (!added.length) return selection
  const next = copy(selection)
  for (const item of added) next[idOf(item)] = { ...item, checked: true }
  return next
}

export function withoutIds<T>(selection: Selection<T>, ids: readonly string[]): Selection<T> {
  const removed = ids.filter((id) => id in selection)
  if (!removed.length) return selection
  const next = copy(selection)
  for (const id of removed) delete next[id]
  return next
}
