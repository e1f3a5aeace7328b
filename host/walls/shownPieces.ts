import type { PoolTvKey } from '../../shared/tvKeys'
import { isSamePiece, type Piece } from '../tv/art/samePiece'

/** A piece on one TV of several. */
export interface ShownPiece extends Piece {
  tvKey: PoolTvKey
}

/** Whether both put the same pieces on the same TVs, in whatever order. */
export const showsSamePieces = (one: readonly ShownPiece[], other: readonly ShownPiece[]): boolean =>
  one.length === other.length &&
  one.every((piece) => other.some((match) => match.tvKey === piece.tvKey && isSamePiece(match, piece)))
