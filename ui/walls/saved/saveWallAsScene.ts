import toast from 'react-hot-toast'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../../bridge'
import { toUserMessage } from '../../window/toUserMessage'

/**
 * Saves what the wall shows now as a scene, and tells the user the result. If the wall already has a scene with the
 * same pieces, only renames it. Returns null if saving has failed.
 */
export async function saveWallAsScene(wallId: string, name: string): Promise<Scene | null> {
  try {
    const { setup: scene, missing, renamedFrom } = await hostBridge.walls.saveCurrent(wallId, name)
    const silent =
      missing === 1
        ? ". One TV didn't answer, so it isn't in it."
        : `. ${missing} TVs didn't answer, so they aren't in it.`
    const done = renamedFrom ? `Renamed ${renamedFrom} to ${scene.name}` : `Saved ${scene.name}`
    toast.success(`${done}${missing > 0 ? silent : ''}`)
    return scene
  } catch (error) {
    toast.error(toUserMessage(error, "Couldn't save the wall"))
    return null
  }
}
