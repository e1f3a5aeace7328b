import type { TvArtItem } from '../../../shared/bridge/tv'
import { isMyPhotosArtItem } from './artItems'
import { isObject } from '../../../shared/jsonObject'

/**
 * Different TVs use different field names for a piece's photo filter and its mat. The first one that exists is used.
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

/** Returns the ids trimmed, without empty ones and duplicates. */
export function normalizeContentIds(contentIds: unknown): string[] {
  if (!Array.isArray(contentIds)) return []
  const texts = contentIds.filter((id): id is string => typeof id === 'string').map((id) => id.trim())
  return [...new Set(texts)].filter((id) => id !== '')
}

/** The photo filter in a piece's record, or "None" if the piece has none. Null if the record doesn't say. */
export const extractExactFilterId = (item: unknown): string | null =>
  textOfField(item, FILTER_FIELD_CANDIDATES, 'None')

export const extractMatteId = (item: unknown): string =>
  textOfField(item, MATTE_FIELD_CANDIDATES, 'none') ?? 'none'

/**
 * Whether a piece can have a mat. TVs add mats only to pictures that have exactly the size of their panel, upright or
 * not.
 */
export function supportsMattesForArtItem(item: Partial<TvArtItem>): boolean {
  const [short, long] = [item.width, item.height]
    .map((side) => Number.parseInt(String(side), 10))
    .sort((a, b) => a - b)
  return short === FRAME_TV_HEIGHT && long === FRAME_TV_WIDTH
}

/** Whether a piece can be deleted. TVs allow this for the user's own photos, but not for Samsung's art. */
export const isDeletableArtItem = isMyPhotosArtItem

function textOfField(item: unknown, candidates: readonly string[], none: string): string | null {
  const field = isObject(item) ? candidates.find((candidate) => Object.hasOwn(item, candidate)) : undefined
  if (!field) return null
  return String((item as Record<string, unknown>)[field] ?? '').trim() || none
}
