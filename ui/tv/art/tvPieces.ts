import type { TvArtItem } from '../../../shared/bridge/tv'
import type { ArtItemSettingsEntry, SettingsMap, TvArtFilters } from './artTypes'

type Listed = Pick<TvArtItem, 'content_id' | 'category_id'>

/** Pieces that a user sent to the TV, as opposed to Samsung's art store. Only these can be deleted. */
export const isOwnPhoto = ({ content_id: id, category_id: category }: Listed) =>
  !isStoreArt({ content_id: id }) && (/^MY[_-]/.test(id) || (category ?? '').startsWith('MY-C'))

export const isStoreArt = ({ content_id: id }: Listed) => id.startsWith('SAM-')

/** True for pieces with the resolution of the TV's screen (4K). Only these support mats. */
export function supportsTvMattes({ width, height }: Pick<TvArtItem, 'width' | 'height'>): boolean {
  const [w, h] = [width, height].map((side) => parseInt(String(side ?? 0), 10))
  return (w === 3840 && h === 2160) || (w === 2160 && h === 3840)
}

export const listedMatteIdOf = (item: Pick<TvArtItem, 'matte_id' | 'portrait_matte_id'>): string =>
  item.matte_id || item.portrait_matte_id || 'none'

export const DEFAULT_TV_ART_FILTERS: TvArtFilters = {
  matteState: 'all',
  matteType: 'all',
  matteColor: 'all',
  filterId: 'all',
}

export function withMatteForIds(
  settings: SettingsMap,
  contentIds: readonly string[],
  matteId = 'none',
): Map<string, ArtItemSettingsEntry> {
  const changed = new Map(settings)
  for (const contentId of contentIds)
    changed.set(contentId, { ...settings.get(contentId), contentId, matteId })
  return changed
}

export function moveCurrentArtFirst<T extends Pick<TvArtItem, 'content_id'>>(
  items: readonly T[],
  currentId: string | null = null,
): readonly T[] {
  const place = currentId ? items.findIndex((item) => item.content_id === currentId) : -1
  if (place <= 0) return items
  return [items[place]!, ...items.slice(0, place), ...items.slice(place + 1)]
}
