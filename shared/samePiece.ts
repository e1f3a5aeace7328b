import type { PieceVersions, TvArtItem } from './bridge/tv'

/** Identifies a piece on a TV. */
export interface Piece {
  contentId: string | null
  /** The piece's date in the TV's list, if it is known. */
  version?: string | null
}

/**
 * Compares ids and dates, because TVs give the id of a deleted piece to the next picture. If one of the dates is
 * unknown, only the ids count.
 */
export const isSamePiece = (left: Piece, right: Piece): boolean =>
  left.contentId === right.contentId && !(left.version && right.version && left.version !== right.version)

export const pieceIdentityOf = ({ content_id, image_date }: TvArtItem): Piece => ({
  contentId: content_id,
  version: image_date,
})

export const pieceVersionsById = (artList: readonly TvArtItem[]): PieceVersions =>
  Object.fromEntries(artList.map(({ content_id, image_date }) => [content_id, image_date]))

/** Whether the TV has given the piece's id to another piece. */
export const isReplaced = (piece: Piece, artList: readonly TvArtItem[]): boolean => {
  const listed = artList.find(({ content_id }) => content_id === piece.contentId)
  return listed !== undefined && !isSamePiece(pieceIdentityOf(listed), piece)
}

/**
 * Returns the ids of pieces that are no longer on the TV, even if another piece has the id now. Leaves out pieces whose
 * version is unknown.
 */
export function findSurelyDeletedPieceIds(
  artList: readonly TvArtItem[],
  contentIds: readonly string[],
  versions: PieceVersions,
): string[] {
  const listed = new Map(artList.map((item) => [item.content_id, pieceIdentityOf(item)]))
  return contentIds.filter((contentId) => {
    const version = versions[contentId]
    const piece = listed.get(contentId)
    return version && !(piece && isSamePiece(piece, { contentId, version }))
  })
}
