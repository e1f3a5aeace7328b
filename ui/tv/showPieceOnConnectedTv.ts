import type { TvAnswer } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { connectTvOrThrow } from './connection/connectTvOrThrow'

interface PieceName {
  contentId: string
  categoryId: string | null
  /** The date that the TV lists for the piece, if any. A later piece with the same id has another date. */
  version?: string | null
}

/** Tells a TV to show a piece. There must be a connection to the TV already. */
export const showPieceOnConnectedTv = (
  tv: WindowTv,
  { contentId, categoryId, version }: PieceName,
): Promise<TvAnswer | null> =>
  version
    ? hostBridge.tvArt.selectImage(tv, contentId, categoryId, true, version)
    : hostBridge.tvArt.selectImage(tv, contentId, categoryId)

/**
 * Connects the TV if necessary, then shows a piece. Call it inside `runTvArtChange`, so that closing the
 * window doesn't interrupt it.
 */
export async function connectTvAndShowPiece(tv: WindowTv, piece: PieceName): Promise<void> {
  await connectTvOrThrow(tv)
  await showPieceOnConnectedTv(tv, piece)
}
