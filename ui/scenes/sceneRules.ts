import type { Orientation } from '../../shared/bridge/pictures'
import type { Scene, SceneItem, SceneShowProgress, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { localFileUrl } from '../../shared/localFileUrl'
import type { TvLiveState, TvLiveStates } from '../tv/useTvLiveStates'
import type { WindowTv } from '../window/savedTvs'
import { withoutTransportPrefix } from '../window/toUserMessage'

export type TvsByKey = ReadonlyMap<TvKey, WindowTv>
export type TvProgress = Pick<SceneShowProgress, 'status' | 'firstSend'>

export const NO_SOURCE =
  "Orvella has no copy of where this piece came from, so if the TV deletes it, it can't be sent again"

/** The host's error message without the bridge's prefix. */
export const bridgeErrorText = (error: unknown, fallback: string): string =>
  withoutTransportPrefix(messageOf(error)).trim() || fallback

export const scenePath = ({ id }: Pick<Scene, 'id'>): string => `/scenes/${encodeURIComponent(id)}`

/** The name of a TV in a scene, even if the TV isn't saved any more. */
export const itemTvLabel = (
  { tvKey, tvName }: Pick<SceneItem, 'tvKey' | 'tvName'>,
  tvs: TvsByKey,
): string => {
  const tv = tvs.get(tvKey)
  return tv ? tvNameOf(tv) : tvName || 'Removed TV'
}

export const orientationOf = (tv: Pick<WindowTv, 'orientation'> | undefined): Orientation =>
  tv?.orientation === 'portrait' ? 'portrait' : 'landscape'

export const sceneThumbUrl = ({ thumb, thumbUrl }: { thumb?: string | null; thumbUrl?: string | null }) =>
  localFileUrl(thumb) ?? thumbUrl ?? null

/**
 * Whether a TV shows its piece of the scene. False for a picture that hasn't been sent yet. Also false for a TV that
 * isn't connected, because it may show something else by now.
 */
export const isShowing = (
  { contentId }: { contentId: string | null },
  live: TvLiveState | undefined,
): boolean => Boolean(contentId) && live?.state === 'authorized' && live.contentId === contentId

export const countShowing = (
  items: readonly { tvKey: TvKey; contentId: string | null }[],
  live: TvLiveStates,
): number => items.filter((item) => isShowing(item, live[item.tvKey])).length

/**
 * The results that the user should hear of. Leaves out TVs for which other art was chosen in the meantime. Null if these
 * are all TVs.
 */
export function withoutReplaced(results: readonly SceneShowResult[]): readonly SceneShowResult[] | null {
  const current = results.filter(({ skipped }) => !skipped)
  return results.length > 0 && current.length === 0 ? null : current
}

/** The text that tells what a scene's TV is doing at the moment. */
export function sceneTvStatusLabel(
  item: Pick<SceneItem, 'contentId'>,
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
  return isShowing(item, live) ? 'Showing this' : 'Showing something else'
}
