import { isDeepStrictEqual } from 'node:util'
import type { SavedTv, Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { resizePanel } from '../../shared/walls/resizePanel'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { WallCloudSync } from './wallCloudSync'

interface Context {
  settings: Pick<AppSettingsService, 'current' | 'callWithTvsNowAndAfterEachSave' | 'replaceWalls'>
  wallSync: Pick<WallCloudSync, 'onChanged' | 'pushWallChanges'>
}

/**
 * From now on, each TV whose saved orientation changes is also rotated in the plan of its wall. Its neighbours stay in
 * their places, because a TV that turns hangs on a mount that rotates. But if its orientation was unknown, the plan was
 * wrong, so the neighbours keep their distance instead.
 */
export function updateWallsWhenTvsRotate({ settings, wallSync }: Context): void {
  let known: readonly SavedTv[] = settings.current().tv.selectedTVs
  const isRotated = ({ deviceKey, orientation }: SavedTv) =>
    known.some((one) => one.deviceKey === deviceKey && one.orientation !== orientation)
  settings.callWithTvsNowAndAfterEachSave((tvs) => {
    const rotated = tvs.filter(isRotated)
    const wereUnknown = known.filter(({ orientation }) => !orientation)
    known = tvs
    const { walls: before } = settings.current()
    const walls = before.map((wall) => withTvsRotated(wall, rotated, wereUnknown))
    if (isDeepStrictEqual(before, walls)) return
    settings.replaceWalls(walls).then(
      () => {
        wallSync.onChanged()
        void wallSync.pushWallChanges(before)
      },
      (error: unknown) => console.error('[Walls] A rotated TV was not saved:', messageOf(error)),
    )
  })
}

function withTvsRotated(wall: Wall, tvs: readonly SavedTv[], wereUnknown: readonly SavedTv[]): Wall {
  let { panels } = wall
  for (const { tvKey, orientation } of wall.panels) {
    const tv = tvs.find(({ deviceKey }) => deviceKey === tvKey)
    if (!tv?.orientation || tv.orientation === orientation) continue
    const moveNeighboursOnlyIfOverlapping = !wereUnknown.some(({ deviceKey }) => deviceKey === tvKey)
    panels = resizePanel(panels, tvKey, { orientation: tv.orientation }, { moveNeighboursOnlyIfOverlapping })
  }
  return { ...wall, panels }
}
