import type { TvKey } from '../../shared/tvKeys'
import { isSamePiece, type Piece } from '../../shared/samePiece'

/** A piece together with the TV that has it. */
export interface PieceWithTv extends Piece {
  tvKey: TvKey
}

export const isSamePieceOnSameTv = (one: PieceWithTv, other: PieceWithTv): boolean =>
  one.tvKey === other.tvKey && isSamePiece(one, other)

/** Whether both lists have the same pieces on the same TVs, in any order. */
export const hasSamePieces = (one: readonly PieceWithTv[], other: readonly PieceWithTv[]): boolean =>
  one.length === other.length &&
  one.every((piece) => other.some((match) => isSamePieceOnSameTv(match, piece)))
