import type { DesktopPage } from '../../platform/desktop'
import type { Scene, SceneSaveItem, SceneSaveRequest } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import type { FindSource } from './cloudScene'
import { reportWallSceneChange } from './reportWallSceneChange'
import { isPermanentSource, makeTvFileFromSource, createPieceSourceFinder } from './sceneSources'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { tvRecordIfConnected } from './tvRecordIfConnected'

const THUMBNAIL_EDGE_PX = 480

/**
 * Saves a scene that the user has put together, with the source of each piece and the wall to which the scene belongs.
 * If the scene now belongs to another user, it gets a new id, and automations that show it get this id too.
 */
export async function saveScene(
  host: Host,
  page: DesktopPage | null,
  { id, name, emoji, color, items = [] }: SceneSaveRequest,
): Promise<Scene> {
  const { scenes, settings, pushes, account, automations } = host
  const findSource = await createPieceSourceFinder(host)
  const wished = items.filter(({ tvKey }) => tvKey)
  const prepared = (
    await Promise.all(wished.map((item) => withSourceAndThumbnail(host, item, findSource)))
  ).filter(({ contentId, source }) => contentId || source)
  const before = id ? scenes.get(id) : null
  const tvKeys = new Set(prepared.map(({ tvKey }) => tvKey))
  const { walls, tv } = settings.current()
  const wallId = keepWallOrFindOneWithSameTvs(
    tvKeys,
    { walls, savedTvKeys: tv.selectedTVs.map(tvKeyOf) },
    before?.wallId,
  )
  const user = account.getSessionUser()
  const scene = await scenes.save({ id, name, wallId, emoji, color, items: prepared, userId: user?.id })
  if (!scene) throw new Error('Choose art for at least one TV.')
  if (user) await scenes.synced.setMissingOwners(user.id, ({ id }) => id === scene.id)
  if (before && before.id !== scene.id) await automations.changeReferencedId('scene', before.id, scene.id)

  pushes.toAskingPage(page, 'scenes.onChanged', {})
  if (before?.wallId && before.wallId !== scene.wallId) reportWallSceneChange(host, page, before, 'removed')
  reportWallSceneChange(host, page, scene)
  return scene
}

async function withSourceAndThumbnail(
  host: Pick<
    Host,
    'desktop' | 'files' | 'images' | 'library' | 'panelFiles' | 'tvFiles' | 'pictures' | 'pool' | 'settings'
  >,
  item: SceneSaveItem,
  findSource: FindSource,
): Promise<SceneSaveItem> {
  const { temp, systemTemp } = host.desktop.paths
  const tempFolders = [temp, systemTemp]
  const tv = tvRecordIfConnected(host, item.tvKey)
  const tvName = tv ? tvNameOf(tv) : (item.tvName ?? null)
  const given = isPermanentSource(item.source, tempFolders) ? item.source : null
  const { contentId, version } = item
  if (contentId) {
    return { ...item, tvName, source: given ?? findSource({ tvKey: item.tvKey, contentId, version }) }
  }
  if (!item.source || (given && (item.thumbData || item.thumb))) return { ...item, tvName, source: given }

  try {
    if (!given) throw new Error('It lies in a folder for temporary files. Move it to another one first.')
    const file = await makeTvFileFromSource(host, given, { orientation: item.orientation ?? tv?.orientation })
    try {
      const base64 = await host.pictures.createThumbnailBase64(file, THUMBNAIL_EDGE_PX)
      return { ...item, tvName, source: given, thumbData: `data:image/jpeg;base64,${base64}` }
    } finally {
      await host.files.deleteTemp(file)
    }
  } catch (error) {
    throw new Error(`Couldn't prepare the art for ${tvName || 'a TV'}: ${messageOf(error)}`, { cause: error })
  }
}

/**
 * Returns the id of the wall to which a scene with these TVs belongs. A scene stays on its previous wall as long as
 * that wall has all of the scene's TVs. Otherwise, it belongs to the wall with exactly the same TVs, or to no wall
 * (null). TVs that aren't saved any more are ignored, so that a scene stays on its wall after a TV was replaced.
 */
export function keepWallOrFindOneWithSameTvs(
  tvKeys: ReadonlySet<TvKey>,
  { walls, savedTvKeys }: { walls: readonly Wall[]; savedTvKeys: readonly (TvKey | null)[] },
  previousWallId?: string | null,
): string | null {
  const current = [...tvKeys].filter((key) => savedTvKeys.includes(key))
  const holds = ({ panels }: Wall) => current.every((key) => panels.some(({ tvKey }) => tvKey === key))
  const former = walls.find((wall) => wall.id === previousWallId)
  if (former && holds(former)) return former.id
  const filled = walls.find(
    (wall) => wall.panels.length > 1 && holds(wall) && wall.panels.every(({ tvKey }) => tvKeys.has(tvKey)),
  )
  return filled?.id ?? null
}
