import type { Wall } from '../../shared/bridge/settings'
import { panelsInReadingOrder } from '../../shared/walls/wallGeometry'
import type { WindowTv } from '../window/savedTvs'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'

interface TvGroups {
  /** TVs that belong to no wall. */
  loose: WindowTv[]
  walls: { wall: Wall; tvs: WindowTv[] }[]
}

/**
 * Groups TVs by wall. The TVs of a wall are listed row by row, from left to right. Of the TVs without a wall, the
 * primary one comes first.
 */
export function groupTvsByWall(
  saved: readonly WindowTv[],
  walls: readonly Wall[],
  primaryKey: TvKey | null,
): TvGroups {
  const isPrimary = (tv: WindowTv) => tvKeyOf(tv) === primaryKey
  const tvs = [...saved].sort((one, other) => Number(isPrimary(other)) - Number(isPrimary(one)))
  const byKey = new Map(tvs.map((tv) => [tvKeyOf(tv), tv]))
  const groups = walls.map((wall) => ({
    wall,
    tvs: panelsInReadingOrder(wall.panels).flatMap(({ tvKey }) => byKey.get(tvKey) ?? []),
  }))
  const hung = new Set(groups.flatMap((group) => group.tvs.map(tvKeyOf)))
  return { loose: tvs.filter((tv) => !hung.has(tvKeyOf(tv))), walls: groups }
}
