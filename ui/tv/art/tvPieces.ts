import type { ArtItemSettings, LabelledTvArtItem, TvArtItem } from '../../../shared/bridge/tv'

/** A picture on a TV. `id` repeats the content id, because selections identify their items by `id`. */
export type TvPiece = LabelledTvArtItem & { id: string }

/** The matte and photo filter of a piece, as far as they are known. */
export type TvPieceSettings = Pick<ArtItemSettings, 'contentId'> & Partial<ArtItemSettings>

export type SettingsByContentId = ReadonlyMap<string, TvPieceSettings>

type Listed = Pick<TvArtItem, 'content_id' | 'category_id'>

/** Pieces that a user sent to the TV, as opposed to Samsung's art store. Only these can be deleted. */
export const isOwnPhoto = ({ content_id: id, category_id: category }: Listed) =>
  !isStoreArt({ content_id: id }) && (/^MY[_-]/.test(id) || (category ?? '').startsWith('MY-C'))

export const isStoreArt = ({ content_id: id }: Listed) => id.startsWith('SAM-')

/** True for pieces with the resolution of the TV's screen (4K). Only for these can the TV draw a matte. */
export function isFullFrameArtItem({ width, height }: Pick<TvArtItem, 'width' | 'height'>): boolean {
  const [w, h] = [width, height].map((side) => parseInt(String(side ?? 0), 10))
  return (w === 3840 && h === 2160) || (w === 2160 && h === 3840)
}

/** The id of a piece's matte according to the TV's list. "none" if the list has no matte for it. */
export const listedMatteIdOf = (item: Pick<TvArtItem, 'matte_id' | 'portrait_matte_id'>): string =>
  item.matte_id || item.portrait_matte_id || 'none'

/** The same settings, but with this matte for some pieces. */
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
