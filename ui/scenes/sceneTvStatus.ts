import type { SceneShowProgress } from '../../shared/bridge/scenesAndWalls'
import { isSamePiece, type Piece } from '../../shared/samePiece'
import type { TvKey } from '../../shared/tvKeys'
import type { TvLiveState, TvLiveStates } from '../tv/connection/useTvLiveStates'

export type TvProgress = Pick<SceneShowProgress, 'status' | 'firstSend'>

/**
 * Whether a TV shows its piece of the scene. False for a picture that hasn't been sent yet. Also false for a TV that is
 * offline, because it may show something else by now, and for one that isn't in Art Mode: it still reports a piece, but
 * its screen shows a programme.
 */
export function isTvShowing(piece: Piece, live: TvLiveState | undefined): boolean {
  if (live?.state !== 'authorized' || live.artMode === 'off' || !live.contentId) return false
  return isSamePiece({ contentId: live.contentId, version: live.version }, piece)
}

export const countTvsShowing = (items: readonly (Piece & { tvKey: TvKey })[], live: TvLiveStates): number =>
  items.filter((item) => isTvShowing(item, live[item.tvKey])).length

/** The text that tells what a scene's TV is doing at the moment. */
export function sceneTvStatusLabel(
  item: Piece,
  live: TvLiveState | undefined,
  progress: TvProgress | undefined,
): string {
  switch (progress?.status) {
    case 'uploading':
      return progress.firstSend ? 'Sending…' : 'Sending again…'
    case 'showing':
      return 'Switching…'
    case 'done':
      return 'Done'
    case 'failed':
      return "Didn't work"
  }
  if (live?.state !== 'authorized') return 'Offline'
  if (!item.contentId) return 'Sent when first shown'
  if (live.artMode === 'off') return 'Art mode off'
  return isTvShowing(item, live) ? 'Showing this' : 'Showing something else'
}
