import type { TvAnswer } from '../../shared/bridge/tv'
import { PIECE_GONE } from '../../shared/pieceGone'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { toUserMessage } from '../window/toUserMessage'
import { ensureTvConnected, TvOutOfReach } from './ensureTvConnected'

/** Has the connected TV show a piece. `version` is the date under which it lists the piece, where it gives one. */
export const showPiece = (
  contentId: string,
  categoryId: string | null,
  version: string | null | undefined,
): Promise<TvAnswer | null> =>
  version
    ? hostBridge.tvArt.selectImage(contentId, categoryId, true, version)
    : hostBridge.tvArt.selectImage(contentId, categoryId)

interface PieceName {
  contentId: string
  categoryId: string | null
  version?: string | null
}

/**
 * As `showPiece`, on the TV that is meant: content ids repeat from TV to TV, and another one would show another
 * picture. Call it inside of `withConnectionInUse`.
 */
export async function showPieceOn(tv: WindowTv | null, { contentId, categoryId, version }: PieceName) {
  const { error } = tv ? await ensureTvConnected([tv]) : {}
  if (error) throw new TvOutOfReach(tv)
  await showPiece(contentId, categoryId, version)
}

/** The TV has given the piece's id to another one. */
export const isPieceGone = (error: unknown): boolean => toUserMessage(error) === PIECE_GONE
