import type { DesktopPage } from '../../platform/desktop'
import type { SceneItem, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import type { Host } from '../host'
import { isInArtModeIfKnown } from '../tv/art/isInArtMode'
import { newWakeReason, type WakeReason } from '../tv/wakeReason'
import { reportWallSceneChange } from './reportWallSceneChange'
import { showSceneItem, type SceneDependencies } from './showSceneItem'
import { isOwnOrUnowned } from './sceneOwner'
import { SCENE_GONE } from './sceneService'
import { makeTvFileFromSource } from './sceneSources'

export const createSceneWakeReason = () => newWakeReason('a person shows a scene')

/**
 * Shows a scene and reports the progress to the page. Pieces that are no longer on their TVs are sent again. Without a
 * `wakeReason`, TVs that are off stay off.
 */
export async function showScene(
  host: Host,
  page: DesktopPage | null,
  sceneId: string,
  wakeReason: WakeReason | null,
  options: Partial<SceneDependencies> = {},
): Promise<SceneShowResult[]> {
  const { scenes, uploads, pushes, account } = host
  const scene = scenes.get(sceneId)
  if (!scene) throw new Error(SCENE_GONE)
  const isAnotherUsers = !isOwnOrUnowned(scene, account.getSessionUser()?.id)
  const results = await showSceneItems(host, scene.items, wakeReason, {
    upload: (path, tv, { artwork, source }) =>
      uploads.sendUnlessOnTv(path, tv, {
        artwork: artwork && { ...artwork, isAnotherUsers },
        source,
        wakeReason,
      }),
    storePieceId: (item, piece) => scenes.storePieceId(sceneId, item.tvKey, piece, item),
    onProgress: (tvKey, progress) =>
      pushes.toAskingPage(page, 'scenes.onShowProgress', { sceneId, tvKey, ...progress }),
    ...options,
  })

  // If the time of this showing can't be saved, the error is ignored, because the TVs already show the scene.
  if (results.some(wasItemShown)) await scenes.markShown(sceneId).catch(() => null)
  pushes.toAskingPage(page, 'scenes.onChanged', {})
  const { wallId } = scene
  if (results.some(({ reuploaded }) => reuploaded)) reportWallSceneChange(host, page, scene)
  else if (wallId) pushes.toAskingPage(page, 'walls.onSetupsChanged', { wallId })
  return results
}

export const wasItemShown = ({ success, skipped }: SceneShowResult): boolean => success && !skipped

/**
 * Shows each item on its TV, all at the same time. An error on one TV doesn't affect the others.
 */
export function showSceneItems(
  host: Pick<
    Host,
    'artChoices' | 'files' | 'images' | 'library' | 'panelFiles' | 'tvFiles' | 'pool' | 'settings' | 'uploads'
  >,
  items: readonly SceneItem[],
  wakeReason: WakeReason | null,
  options: Partial<SceneDependencies> = {},
): Promise<SceneShowResult[]> {
  const { pool, uploads, files, artChoices } = host
  const dependencies: SceneDependencies = {
    reach: (tvKey) => pool.reach(tvKey, wakeReason),
    getConnection: (tvKey) => pool.getConnectionIfReady(tvKey),
    claim: artChoices.begin(),
    prepareSource: (source, tv) => makeTvFileFromSource(host, source, tv),
    upload: (path, tv, picture) => uploads.sendUnlessOnTv(path, tv, { ...picture, wakeReason }),
    cleanUp: (path) => files.deleteTemp(path),
    mayShowNow: async () => true,
    storePieceId: async () => {},
    onProgress: () => {},
    ...options,
  }
  return Promise.all(items.map((item) => showSceneItem(item, dependencies)))
}

/** TVs that aren't in Art Mode show their pieces only when it begins, so that no programme is interrupted. */
export const showSceneForAutomation = (
  host: Host,
  sceneId: string,
  wakeReason: WakeReason | null,
): Promise<SceneShowResult[]> =>
  showScene(host, host.windows.mainOrOnboardingWindow()?.page ?? null, sceneId, wakeReason, {
    mayShowNow: isInArtModeIfKnown,
  })
