import type { TvArtItem } from '../../../shared/bridge/tv'

const SELECTABLE_CATEGORIES = ['MY-C0002', 'MY-C0003', 'MY-C0004']

/** The category when a TV shows pieces by it, else null. */
export const selectableCategoryId = (categoryId: unknown): string | null =>
  SELECTABLE_CATEGORIES.find((selectable) => selectable === categoryId) ?? null

type ListedArt = Partial<TvArtItem> & { contentId?: string; categoryId?: string | null }

/**
 * A TV lists one piece under each category that holds it. This keeps one entry a piece, by preference one that
 * the TV shows it by, in the order in which the pieces first appear.
 */
export function uniqueTvArt<T extends ListedArt>(artList: readonly T[] | null | undefined): T[] {
  const kept = new Map<string, T>()
  const isSelectable = (item: T) => selectableCategoryId(item.category_id ?? item.categoryId) !== null
  for (const item of artList ?? []) {
    const id = item.content_id ?? item.contentId
    if (!id) continue
    const earlier = kept.get(id)
    if (!earlier || (!isSelectable(earlier) && isSelectable(item))) kept.set(id, item)
  }
  return [...kept.values()]
}
