import type { TvArtItem } from '../../../shared/bridge/tv'

const SELECTABLE_CATEGORIES = ['MY-C0002', 'MY-C0003', 'MY-C0004']

/** Returns the category if TVs accept it in a request to show a piece, and otherwise null. */
export const showableCategoryOrNull = (categoryId: unknown): string | null =>
  SELECTABLE_CATEGORIES.find((selectable) => selectable === categoryId) ?? null

type ListedArt = Partial<TvArtItem> & { contentId?: string; categoryId?: string | null }

/**
 * Removes duplicates from a TV's list, which contains a piece once for each of its categories. If possible, keeps an
 * entry whose category TVs accept in a request to show the piece.
 */
export function uniqueTvArt<T extends ListedArt>(artList: readonly T[] | null | undefined): T[] {
  const kept = new Map<string, T>()
  const isSelectable = (item: T) => showableCategoryOrNull(item.category_id ?? item.categoryId) !== null
  for (const item of artList ?? []) {
    const id = item.content_id ?? item.contentId
    if (!id) continue
    const earlier = kept.get(id)
    if (!earlier || (!isSelectable(earlier) && isSelectable(item))) kept.set(id, item)
  }
  return [...kept.values()]
}
