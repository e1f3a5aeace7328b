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

/** Returns the given ids without empty ids and duplicates. */
export function uniqueContentIds(ids: readonly (string | null | undefined)[]): string[] {
  return [...new Set(ids)].filter((id): id is string => Boolean(id))
}

/** Returns the ids in a list that the window has sent. Trims them, and removes empty ids and duplicates. */
export function normalizeContentIds(contentIds: unknown): string[] {
  if (!Array.isArray(contentIds)) return []
  const texts = contentIds.filter((id): id is string => typeof id === 'string').map((id) => id.trim())
  return [...new Set(texts)].filter((id) => id !== '')
}

/**
 * The photo filter in a piece's record, or "None" if the piece has none. Null if the record has no field for filters.
 */
export const filterIdOrNullIfUnknown = (item: unknown): string | null =>
  textOfField(item, FILTER_FIELD_CANDIDATES, 'None')

export const matteIdOrNone = (item: unknown): string =>
  textOfField(item, MATTE_FIELD_CANDIDATES, 'none') ?? 'none'

function textOfField(item: unknown, candidates: readonly string[], none: string): string | null {
  const field = isObject(item) ? candidates.find((candidate) => Object.hasOwn(item, candidate)) : undefined
  if (!field) return null
  return String((item as Record<string, unknown>)[field] ?? '').trim() || none
}
