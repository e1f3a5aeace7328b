import { isDeepStrictEqual } from 'node:util'
import type { SavedTv, Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import { resizePanel } from '../../shared/walls/resizePanel'
import type { AccountClient } from '../account/accountClient'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { WallCloudSync } from './wallCloudSync'

interface Context {
  settings: Pick<AppSettingsService, 'current' | 'callWithTvsNowAndAfterEachSave' | 'replaceWalls'>
  account: Pick<AccountClient, 'waitForFirstToken'>
  wallSync: Pick<WallCloudSync, 'onChanged' | 'pushWallChanges' | 'reconcile'>
}

/**
 * From now on, each TV whose saved orientation changes is also rotated in the plan of its wall. Its neighbours only move
 * if they would overlap, because the TV was turned on a mount that rotates. If its orientation was unknown before, the
 * plan was wrong, so the neighbours move until the gaps between the TVs are the same as before.
 */
export function updateWallsWhenTvsRotate(context: Context): void {
  const { settings } = context
  let known: readonly SavedTv[] = settings.current().tv.selectedTVs
  const isRotated = ({ deviceKey, orientation }: SavedTv) =>
    known.some((one) => one.deviceKey === deviceKey && one.orientation !== orientation)
  settings.callWithTvsNowAndAfterEachSave((tvs) => {
    const rotated = tvs.filter(isRotated).map(({ deviceKey }) => deviceKey)
    const wereUnknown = known.filter(({ orientation }) => !orientation)
    known = tvs
    if (rotated.length === 0) return
    rotateInWalls(context, rotated, wereUnknown).catch((error: unknown) =>
      console.error('[Walls] A rotated TV was not saved:', messageOf(error)),
    )
  })
}

async function rotateInWalls(
  { settings, account, wallSync }: Context,
  rotated: readonly TvKey[],
  wereUnknown: readonly SavedTv[],
): Promise<void> {
  const wallsNowAndRotated = () => {
    const { tv, walls } = settings.current()
    const tvs = tv.selectedTVs.filter(({ deviceKey }) => rotated.includes(deviceKey))
    return { before: walls, after: walls.map((wall) => withTvsRotated(wall, tvs, wereUnknown)) }
  }
  const isUpToDate = ({ before, after }: ReturnType<typeof wallsNowAndRotated>) =>
    isDeepStrictEqual(before, after)
  if (isUpToDate(wallsNowAndRotated())) return
  // If this computer was off when the TV was rotated, another one may have rearranged the wall since. Sending the old
  // arrangement would undo this, so the walls are synced first.
  await account.waitForFirstToken()
  await wallSync.reconcile().catch(() => {})
  const walls = wallsNowAndRotated()
  if (isUpToDate(walls)) return
  await settings.replaceWalls(walls.after)
  wallSync.onChanged()
  void wallSync.pushWallChanges(walls.before)
}

function withTvsRotated(wall: Wall, tvs: readonly SavedTv[], wereUnknown: readonly SavedTv[]): Wall {
  let { panels } = wall
  for (const { tvKey, orientation } of wall.panels) {
    const tv = tvs.find(({ deviceKey }) => deviceKey === tvKey)
    if (!tv?.orientation || tv.orientation === orientation) continue
    const wasUnknown = wereUnknown.some(({ deviceKey }) => deviceKey === tvKey)
    // Some upright TVs report landscape, so their users choose portrait. The account stores this choice only in the
    // wall. A new computer knows only what the TV reports, and must not undo the user's choice.
    if (wasUnknown && orientation === 'portrait') continue
    const moveNeighboursOnlyIfOverlapping = !wasUnknown
    panels = resizePanel(panels, tvKey, { orientation: tv.orientation }, { moveNeighboursOnlyIfOverlapping })
  }
  return { ...wall, panels }
}
