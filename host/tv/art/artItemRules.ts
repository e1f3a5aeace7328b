import type { TvArtItem } from '../../../shared/bridge/tv'
import { isObject } from '../../../shared/jsonObject'

/**
 * TVs use different names for the fields with a piece's photo filter and matte. The first field that exists is read.
 */
const FILTER_FIELD_CANDIDATES = [
  'filter_id',
  'photo_filter_id',
  'current_filter_id',
  'filterId',
  'photoFilterId',
  'currentFilterId',
]
const MATTE_FIELD_CANDIDATES = ['matte_id', 'portrait_matte_id', 'matteId', 'portraitMatteId']

const FRAME_TV_WIDTH = 3840
const FRAME_TV_HEIGHT = 2160

/** Whether a piece is one of the user's own photos, and not Samsung's art. TVs delete only the user's photos. */
export function isMyPhotosArtItem(item: Partial<TvArtItem> | null | undefined): boolean {
  const contentId = item?.content_id ?? ''
  if (contentId.startsWith('SAM-')) return false
  return /^MY[_-]/.test(contentId) || Boolean(item?.category_id?.startsWith('MY-C'))
}

/** Returns the ids without empty ones and duplicates. */
export function uniqueContentIds(ids: readonly (string | null | undefined)[]): string[] {
  return [...new Set(ids)].filter((id): id is string => Boolean(id))
}

/** Returns the ids in a list that the window has sent: trimmed, and without empty ones and duplicates. */
export function normalizeContentIds(contentIds: unknown): string[] {
  if (!Array.isArray(contentIds)) return []
  const texts = contentIds.filter((id): id is string => typeof id === 'string').map((id) => id.trim())
  return [...new Set(texts)].filter((id) => id !== '')
}

/** The photo filter in a piece's record, or "None" if the piece has none. Null if the record doesn't say. */
export const filterIdOf = (item: unknown): string | null => textOfField(item, FILTER_FIELD_CANDIDATES, 'None')

export const matteIdOf = (item: unknown): string =>
  textOfField(item, MATTE_FIELD_CANDIDATES, 'none') ?? 'none'

/**
 * Whether a piece can have a matte. TVs draw mattes only around pictures that have exactly the size of their panel,
 * upright or not.
 */
export function supportsMattesForArtItem(item: Partial<TvArtItem>): boolean {
  const [short, long] = [item.width, item.height]
    .map((side) => Number.parseInt(String(side), 10))
    .sort((a, b) => a - b)
  return short === FRAME_TV_HEIGHT && long === FRAME_TV_WIDTH
}

function textOfField(item: unknown, candidates: readonly string[], none: string): string | null {
  const field = isObject(item) ? candidates.find((candidate) => Object.hasOwn(item, candidate)) : undefined
  if (!field) return null
  return String((item as Record<string, unknown>)[field] ?? '').trim() || none
}
