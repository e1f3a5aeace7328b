import type { DesktopPage } from '../../platform/desktop'
import type { SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import type { Host } from '../host'
import { isInArtMode } from '../tv/art/isInArtMode'
import { wallSceneChanged } from '../walls/wallSceneChanged'
import { showScene, type SceneDependencies } from './sceneRunner'
import { isSceneOf, SCENE_GONE } from './sceneService'
import { prepareSceneSource } from './sceneSources'

/** Shows a scene and reports the progress to the page. */
export async function showSceneOnTvs(
  host: Host,
  page: DesktopPage | null,
  sceneId: string,
  options: Pick<SceneDependencies, 'isBusy'> = {},
): Promise<SceneShowResult[]> {
  const { scenes, pool, uploads, files, pushes, account } = host
  const scene = scenes.get(sceneId)
  if (!scene) throw new Error(SCENE_GONE)
  const isAnotherUsers = !isSceneOf(scene, account.getSessionUser()?.id)
  const results = await showScene(scene, {
    ...options,
    getConnection: (tvKey) => pool.getConnection(tvKey) ?? null,
    prepareSource: (source, tv) => prepareSceneSource(host, source, tv),
    upload: (path, tv, artwork) =>
      uploads.uploadReadableImagePathToTv(path, tv, artwork && { ...artwork, isAnotherUsers }),
    cleanUp: (path) => files.deleteTemp(path),
    updateItem: (tvKey, piece) => scenes.updateItem(sceneId, tvKey, piece),
    onProgress: (tvKey, progress) =>
      pushes.toAskingPage(page, 'scenes.onShowProgress', { sceneId, tvKey, ...progress }),
  })

  // If the time of this showing can't be saved, the error is ignored, because the TVs already show the scene.
  if (results.some(({ success, skipped }) => success && !skipped)) {
    await scenes.markShown(sceneId).catch(() => null)
  }
  pushes.toAskingPage(page, 'scenes.onChanged', {})
  const { wallId } = scene
  if (results.some(({ reuploaded }) => reuploaded)) wallSceneChanged(host, page, scene)
  else if (wallId) pushes.toAskingPage(page, 'walls.onSetupsChanged', { wallId })
  return results
}

/** Shows a scene without interrupting a film: TVs on which somebody is watching something are skipped. */
export async function showSceneForAutomation(host: Host, sceneId: string): Promise<SceneShowResult[]> {
  const tvKeys = host.scenes.get(sceneId)?.items.map(({ tvKey }) => tvKey) ?? []
  await host.pool.waitForConnections(tvKeys)
  return showSceneOnTvs(host, host.windows.getActiveWindow()?.page ?? null, sceneId, {
    isBusy: async (connection) => !(await isInArtMode(connection)),
  })
}
