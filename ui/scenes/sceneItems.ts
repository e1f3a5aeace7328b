import type { Scene, SceneItem } from '../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { localFileUrl } from '../../shared/pictureUrls/localFileUrl'
import type { WindowTv } from '../window/savedTvs'

export type TvsByKey = ReadonlyMap<TvKey, WindowTv>

export const noSourceText =
  "Orvella has no copy of where this piece came from, so if the TV deletes it, it can't be sent again"

export const scenePath = ({ id }: Pick<Scene, 'id'>): string => `/scenes/${encodeURIComponent(id)}`

/** The name of a TV in a scene, even if the TV isn't saved any more. */
export const tvNameInScene = (
  { tvKey, tvName }: Pick<SceneItem, 'tvKey' | 'tvName'>,
  tvs: TvsByKey,
): string => {
  const tv = tvs.get(tvKey)
  return tv ? tvNameOf(tv) : tvName || 'Removed TV'
}

export const sceneThumbUrl = ({ thumb, thumbUrl }: { thumb?: string | null; thumbUrl?: string | null }) =>
  localFileUrl(thumb) ?? thumbUrl ?? null
