import type { SceneOrRecentSend, Scene } from '../../shared/bridge/scenesAndWalls'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import { createPieceSourceFinder } from '../scenes/sceneSources'
import { isOwnOrUnowned } from '../scenes/sceneOwner'
import { wasItemShown, createSceneWakeReason, showSceneItems, showScene } from '../scenes/showScene'
import { saveShownArtAsScene } from '../scenes/saveShownArtAsScene'
import { deleteThumbnails, hasPieceId } from '../walls/wallSends'
import { reportWallSceneChange } from '../scenes/reportWallSceneChange'
import type { Handlers } from './registry'
import { newWakeReason } from '../tv/wakeReason'

/**
 * Handlers for sending pictures to a wall, and for the wall's scenes and recent sends. The names of requests call both
 * "setups".
 */
export const wallsHandlers = (host: Host): Handlers => {
  const { wallSends, recentSends, scenes, oldSavedSends, pushes, settings, account } = host

  return {
    'walls.send': async ({ page }, request = {}) => {
      const results = await wallSends.sendAndShowOnWall(request, {
        wakeReason: newWakeReason('a person sends a picture to its wall'),
      })
      const { wallId, setupName } = request
      try {
        // False if the wall isn't saved, for example because it was deleted during the send.
        const isThere = settings.current().walls.some(({ id }) => id === wallId)
        const sceneShown = isThere && scenes.findOnWall(wallId!, results.filter(hasPieceId))
        if (sceneShown) {
          deleteThumbnails(results)
          await scenes.markShown(sceneShown.id)
          pushes.toAskingPage(page, 'scenes.onChanged', {})
        } else await recentSends.recordSend({ wallId: isThere ? wallId : null, name: setupName, results })
        pushes.toAskingPage(page, 'walls.onSetupsChanged', { wallId })
      } catch (error) {
        console.warn("[Walls] Couldn't save the wall setup:", messageOf(error))
      }
      return results.map((result) => {
        if (!result.success) return result
        const { thumbPath: _ours, ...told } = result
        return told
      })
    },

    'walls.listSetups': async (_context, wallId) => {
      await oldSavedSends.moveIntoScenes()
      const userId = account.getSessionUser()?.id
      return [
        ...scenes
          .wallScenesOfAllUsers(wallId)
          .flatMap((scene) => toListedScene(scene, isOwnOrUnowned(scene, userId))),
        ...recentSends.list(wallId),
      ]
    },

    'walls.showSetup': async ({ page }, id) => {
      if (scenes.get(id)) return showScene(host, page, id, createSceneWakeReason())
      const send = recentSends.get(id)
      if (!send) throw new Error('That setup is gone.')
      const results = await showSceneItems(
        host,
        send.tvs.map((piece) => ({ ...piece, tvName: null, thumbUrl: null, source: null })),
        createSceneWakeReason(),
      )
      // Saves the time at which the pictures were shown. Errors are ignored, because the TVs already show the pictures.
      if (results.some(wasItemShown)) await recentSends.markShown(id).catch(() => null)
      return results.map(({ offline: _offline, missing: _missing, ...result }) => result)
    },

    'walls.renameSetup': async ({ page }, id, name) => {
      if (!scenes.get(id)) return recentSends.rename(id, name)
      const scene = await scenes.rename(id, name)
      reportWallSceneChange(host, page, scene)
      return scene
    },

    'walls.saveCurrent': ({ page }, wallId, name) => saveShownArtAsScene(host, page, wallId, name),

    /** Turns a recent send into a scene of its wall. */
    'walls.keepSetup': async ({ page }, id, name) => {
      const send = recentSends.get(id)
      // If the send has already become a scene, returns that scene.
      if (!send) return scenes.get(id)
      const scene = await scenes.createFromRecentSend(send, name, await createPieceSourceFinder(host))
      if (scene) await recentSends.remove(id)
      reportWallSceneChange(host, page, scene)
      return scene
    },

    'walls.deleteSetup': async ({ page }, id) => {
      const scene = scenes.get(id)
      if (!scene) return recentSends.remove(id)
      const isRemoved = await scenes.remove(id)
      if (isRemoved) reportWallSceneChange(host, page, scene, 'removed')
      return isRemoved
    },
  }
}

/**
 * Converts a scene to an entry for the list of its wall's scenes and recent sends. Returns an empty array if the scene
 * belongs to no wall.
 */
function toListedScene(scene: Scene, goesWithWall: boolean): SceneOrRecentSend[] {
  const { id, wallId, name, emoji, color, createdAt, shownAt, items } = scene
  if (!wallId) return []
  return [{ id, wallId, name, emoji, color, saved: true, goesWithWall, createdAt, shownAt, tvs: items }]
}
