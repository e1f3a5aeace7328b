import type { ArtItemSettings, LabelledTvArtItem, TvArtItem } from '../../../shared/bridge/tv'

/** A picture on a TV. `id` repeats the content id, because selections identify their items by `id`. */
export type TvPiece = LabelledTvArtItem & { id: string }

/** The matte and photo filter of a piece, as far as they are known. */
export type TvPieceSettings = Pick<ArtItemSettings, 'contentId'> & Partial<ArtItemSettings>

export type SettingsByContentId = ReadonlyMap<string, TvPieceSettings>

export const isStoreArt = ({ content_id: id }: Pick<TvArtItem, 'content_id'>) => id.startsWith('SAM-')

/** The id of a piece's matte according to the TV's list. "none" if the list has no matte for it. */
export const listedMatteIdOf = (item: Pick<TvArtItem, 'matte_id' | 'portrait_matte_id'>): string =>
  item.matte_id || item.portrait_matte_id || 'none'

/** Returns a copy of the settings in which these pieces have the given matte. */
export function withMatteForIds(
  settings: SettingsByContentId,
  contentIds: readonly string[],
  matteId = 'none',
): Map<string, TvPieceSettings> {
  const changed = contentIds.map((contentId) => ({ ...settings.get(contentId), contentId, matteId }))
  return new Map([...settings, ...changed.map((entry) => [entry.contentId, entry] as const)])
}

export function moveCurrentArtFirst<T extends Pick<TvArtItem, 'content_id'>>(
  items: readonly T[],
  currentId: string | null = null,
): readonly T[] {
  const place = currentId ? items.findIndex((item) => item.content_id === currentId) : -1
  if (place <= 0) return items
  return [items[place]!, ...items.slice(0, place), ...items.slice(place + 1)]
}
