import type { DesktopPage } from '../../platform/desktop'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { Host } from '../host'

/**
 * Reports the change of a wall's scene to the account and the window. Doesn't wait for the account. Does nothing if the
 * scene has no wall. A scene that was deleted while the change was made isn't reported as saved, because the account
 * would store it again.
 */
export function reportWallSceneChange(
  { wallSync, pushes, scenes }: Pick<Host, 'wallSync' | 'pushes' | 'scenes'>,
  page: DesktopPage | null,
  scene: Scene | null,
  change: 'saved' | 'removed' = 'saved',
): void {
  if (!scene?.wallId || (change === 'saved' && !scenes.get(scene.id))) return
  void (change === 'removed' ? wallSync.deleteSceneOnAccount(scene) : wallSync.pushScene(scene.id))
  pushes.toAskingPage(page, 'walls.onSetupsChanged', { wallId: scene.wallId })
  pushes.toAskingPage(page, 'scenes.onChanged', {})
}
