import type { Artwork } from '../../../shared/artwork'
import type { Wall } from '../../../shared/bridge/settings'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { TvKey } from '../../../shared/tvKeys'
import { groupTvsByWall } from '../../tv/groupTvsByWall'
import type { WindowTv } from '../../window/savedTvs'

/** The saved TVs, grouped by wall. Walls without a saved TV are left out. */
export function groupTvsByNonEmptyWall(
  tvs: readonly WindowTv[],
  walls: readonly Wall[],
  primaryKey: TvKey | null,
) {
  const groups = groupTvsByWall(tvs, walls, primaryKey)
  return { ...groups, walls: groups.walls.filter(({ tvs }) => tvs.length > 0) }
}

/** A single collage can't be sent to a wall, because it can't be split over several TVs. All other pictures can. */
export const isSingleCollage = (images: readonly Artwork[]): boolean =>
  images.length === 1 && isCollageRecipe(images[0]!.recipe)
