import type { Wall } from '../../shared/bridge/settings'
import { panelsInWallOrder } from '../../shared/wallGeometry'
import { type WindowTv } from '../window/savedTvs'
import { tvKeyOf } from '../../shared/tvKeys'

interface TvGroups {
  /** TVs that belong to no wall. */
  loose: WindowTv[]
  walls: { wall: Wall; tvs: WindowTv[] }[]
}

/**
 * Groups TVs by wall. The TVs of a wall are listed in the order in which they hang. Of the TVs without a wall, the
 * primary one comes first.
 */
export function groupTvs(
  saved: readonly WindowTv[],
  walls: readonly Wall[],
  primaryIp: string | null,
): TvGroups {
  const tvs = [...saved].sort((one, other) => Number(other.ip === primaryIp) - Number(one.ip === primaryIp))
  const byKey = new Map(tvs.map((tv) => [tvKeyOf(tv), tv]))
  const groups = walls.map((wall) => ({
    wall,
    tvs: panelsInWallOrder(wall.panels).flatMap(({ tvKey }) => byKey.get(tvKey) ?? []),
  }))
  const hung = new Set(groups.flatMap((group) => group.tvs.map(({ ip }) => ip)))
  return { loose: tvs.filter(({ ip }) => !hung.has(ip)), walls: groups }
}
