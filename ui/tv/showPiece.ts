import type { TvAnswer } from '../../shared/bridge/tv'
import { PIECE_GONE } from '../../shared/pieceGone'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'

/** Has the connected TV show a piece. `version` is the date under which it lists the piece, where it gives one. */
export const showPiece = (
  contentId: string,
  categoryId: string | null,
  version: string | null | undefined,
): Promise<TvAnswer | null> =>
  version
    ? hostBridge.tvArt.selectImage(contentId, categoryId, true, version)
    : hostBridge.tvArt.selectImage(contentId, categoryId)

/** The TV has given the piece's id to another one. */
export const isPieceGone = (error: unknown): boolean => toUserMessage(error) === PIECE_GONE
