import type { TvAnswer } from '../../shared/bridge/tv'
import { PIECE_GONE } from '../../shared/pieceGone'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { toUserMessage } from '../window/toUserMessage'
import { orOutOfReach, reachTv } from './reachTv'

interface PieceName {
  contentId: string
  categoryId: string | null
  /** The date under which the TV lists the piece, where it gives one. */
  version?: string | null
}

/** Has a connected TV show a piece. */
export const showPiece = (
  tv: WindowTv,
  { contentId, categoryId, version }: PieceName,
): Promise<TvAnswer | null> =>
  version
    ? hostBridge.tvArt.selectImage(tv, contentId, categoryId, true, version)
    : hostBridge.tvArt.selectImage(tv, contentId, categoryId)

/** As `showPiece`, also on a TV that has to be connected first. Call it inside of `withConnectionInUse`. */
export async function showPieceOn(tv: WindowTv, piece: PieceName): Promise<void> {
  await reachTv(tv)
  await orOutOfReach(tv, showPiece(tv, piece))
}

/** The TV has given the piece's id to another one. */
export const isPieceGone = (error: unknown): boolean => toUserMessage(error) === PIECE_GONE
