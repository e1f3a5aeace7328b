import type { PieceVersions, TvArtItem } from '../../../shared/bridge/tv'

/** A piece on a TV by its full name. */
export interface Piece {
  contentId: string | null
  /** The date under which the TV lists it, where that is known. */
  version?: string | null
}

/**
 * TVs give a deleted piece's id to the next picture, whoever sends it. So equal ids mean the same piece unless both
 * dates are known and differ as text.
 */
export const isSamePiece = (left: Piece, right: Piece): boolean =>
  left.contentId === right.contentId && !(left.version && right.version && left.version !== right.version)

export const pieceOf = ({ content_id, image_date }: TvArtItem): Piece => ({
  contentId: content_id,
  version: image_date,
})

export const versionsOf = (artList: readonly TvArtItem[]): PieceVersions =>
  Object.fromEntries(artList.map(({ content_id, image_date }) => [content_id, image_date]))

/** Whether the TV lists another piece under this one's id. */
export const isReplaced = (piece: Piece, artList: readonly TvArtItem[]): boolean => {
  const listed = artList.find(({ content_id }) => content_id === piece.contentId)
  return listed !== undefined && !isSamePiece(pieceOf(listed), piece)
}

/** Of the pieces that are named with their dates, those that a list lacks: their ids are free or others' by now. */
export function goneFrom(
  artList: readonly TvArtItem[],
  contentIds: readonly string[],
  versions: PieceVersions = {},
): string[] {
  const listed = new Map(artList.map((item) => [item.content_id, pieceOf(item)]))
  return contentIds.filter((contentId) => {
    const version = versions[contentId]
    const piece = listed.get(contentId)
    return version && !(piece && isSamePiece(piece, { contentId, version }))
  })
}
