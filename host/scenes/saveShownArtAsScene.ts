import type { DesktopPage } from '../../platform/desktop'
import type { SaveCurrentResult, SceneSaveItem } from '../../shared/bridge/scenesAndWalls'
import type { Host } from '../host'
import { tvRecordIfConnected } from './tvRecordIfConnected'
import { createPieceSourceFinder } from './sceneSources'
import type { FindSource } from './cloudScene'
import { reportWallSceneChange } from './reportWallSceneChange'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'

/**
 * Saves what a wall shows now as one of its scenes. Sends nothing to the TVs. If the wall already has a scene with
 * these pieces, that scene gets the new name.
 */
export async function saveShownArtAsScene(
  host: Pick<
    Host,
    'desktop' | 'pool' | 'pushes' | 'scenes' | 'settings' | 'sentArt' | 'uploadLedger' | 'wallSync'
  >,
  page: DesktopPage | null,
  wallId: string,
  name: string,
): Promise<SaveCurrentResult> {
  const { settings, scenes } = host
  const findWall = () => {
    const wall = settings.current().walls.find(({ id }) => id === wallId)
    if (!wall) throw new Error('That wall is gone.')
    return wall
  }
  const wall = findWall()
  const findSource = await createPieceSourceFinder(host)
  // The user may have removed a TV from Orvella without taking it off the wall.
  const savedTvKeys = settings.current().tv.selectedTVs.map(tvKeyOf)
  const panels = wall.panels.filter(({ tvKey }) => savedTvKeys.includes(tvKey))
  const shown = await Promise.all(panels.map(({ tvKey }) => readShownItem(host, tvKey, findSource)))
  const items = shown.filter((item) => item !== null)
  if (items.length === 0) throw new Error("None of the TVs on this wall answered. Check they're connected.")

  // Throws if the wall was deleted while its TVs were answering.
  findWall()
  const existing = scenes.findOnWall(wallId, items)
  const scene = existing
    ? await scenes.rename(existing.id, name)
    : await scenes.create(name?.trim() || wall.name, items, wallId)
  if (!scene) throw new Error('That wall is gone.')
  reportWallSceneChange(host, page, scene)
  const renamedFrom = existing && existing.name !== scene.name ? existing.name : null
  return { setup: scene, missing: panels.length - items.length, renamedFrom }
}

type ShownItem = SceneSaveItem & { contentId: string }

/** Returns null if the TV doesn't answer or doesn't say which piece it shows. */
async function readShownItem(
  host: Pick<Host, 'pool'>,
  tvKey: string,
  findSource: FindSource,
): Promise<ShownItem | null> {
  const art = await host.pool.getCurrentArt(tvKey).catch(() => null)
  if (!art?.contentId) return null
  const { contentId, version } = art
  const tv = tvRecordIfConnected(host, tvKey)
  return {
    tvKey,
    tvName: tv && tvNameOf(tv),
    contentId,
    categoryId: art.categoryId,
    version,
    thumbData: art.thumbnail,
    source: findSource({ tvKey, contentId, version }),
  }
}
