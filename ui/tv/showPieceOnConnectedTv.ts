import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { connectTvOrShowDialogAndThrow } from './connection/connectTvOrShowDialogAndThrow'
import { runTvArtChange } from './tvArtChangeUnderWay'

interface PieceName {
  contentId: string
  categoryId: string | null
  /** The date that the TV lists for the piece, if any. A later piece with the same id has another date. */
  version: string | null | undefined
}

/** Tells a TV to show a piece. There must be a connection to the TV already. */
export async function showPieceOnConnectedTv(
  tv: WindowTv,
  { contentId, categoryId, version }: PieceName,
): Promise<void> {
  if (version) await hostBridge.tvArt.selectImage(tv, contentId, categoryId, true, version)
  else await hostBridge.tvArt.selectImage(tv, contentId, categoryId)
}

/** Connects the TV if necessary, then shows a piece. Closing the window doesn't interrupt this. */
export const connectTvAndShowPiece = (tv: WindowTv, piece: PieceName): Promise<void> =>
  runTvArtChange(async () => {
    await connectTvOrShowDialogAndThrow(tv)
    await showPieceOnConnectedTv(tv, piece)
  })
