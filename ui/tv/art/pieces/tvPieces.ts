import type { LabelledTvArtItem, TvArtItem } from '../../../../shared/bridge/tv'

/** A picture on a TV. `id` repeats the content id, because selections identify their items by `id`. */
export type TvPiece = LabelledTvArtItem & { id: string }

export const isStoreArt = ({ content_id: id }: Pick<TvArtItem, 'content_id'>) => id.startsWith('SAM-')

/** The id of a piece's matte according to the TV's list. "none" if the list has no matte for it. */
export const listedMatteIdOf = (item: Pick<TvArtItem, 'matte_id' | 'portrait_matte_id'>): string =>
  item.matte_id || item.portrait_matte_id || 'none'

/** Returns the list with the piece that the TV shows now at its start. */
export function moveCurrentArtFirst<T extends Pick<TvArtItem, 'content_id'>>(
  items: readonly T[],
  currentId: string | null = null,
): readonly T[] {
  const place = currentId ? items.findIndex((item) => item.content_id === currentId) : -1
  if (place <= 0) return items
  return [items[place]!, ...items.slice(0, place), ...items.slice(place + 1)]
}
