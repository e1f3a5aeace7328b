import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../../bridge'
import { sceneLook } from '../sceneLook'

/** The host limits menus to 20 entries. The entry "What it shows now" and the separator are two of them. */
const MOST_SCENES_IN_MENU = 18
const LONGEST_LABEL = 80

/**
 * Lets the user choose in a menu where the art for a wall comes from: from one of the wall's scenes, or from what the
 * wall shows now. Null if the user chooses nothing.
 */
export async function askForWallArtSource(scenes: readonly Scene[]): Promise<Scene | 'shown now' | null> {
  const entries = scenes.slice(0, MOST_SCENES_IN_MENU).map((scene) => ({
    id: scene.id,
    label: `${sceneLook(scene).emoji} ${scene.name}`.slice(0, LONGEST_LABEL),
  }))
  const chosen = await hostBridge.contextMenu
    .show([
      { id: 'wall-now', label: 'What it shows now' },
      ...(entries.length > 0 ? [{ type: 'separator' } as const, ...entries] : []),
    ])
    .catch(() => null)
  return chosen === 'wall-now' ? 'shown now' : (scenes.find(({ id }) => id === chosen) ?? null)
}
