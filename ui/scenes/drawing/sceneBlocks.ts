import type { Orientation } from '../../../shared/bridge/pictures'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { wallBounds, type WallRect } from '../../../shared/walls/wallGeometry'

/** What the drawing of a scene needs to know about a TV. */
export interface SceneTv {
  tvKey: TvKey
  orientation: Orientation
}

export type BlockKind = Orientation | 'wall'

/** A part of the drawing of a scene: a whole wall with its arrangement, or a single TV. */
export interface SceneBlock {
  key: string
  /** A single TV's orientation. For a wall, the orientation that all of its TVs share, or "wall" if they differ. */
  kind: BlockKind
  /** Width and height are in centimetres. */
  width: number
  height: number
  tvKeys: readonly TvKey[]
  wall?: { id: string; panels: readonly WallPanel[]; bounds: WallRect }
}

/**
 * The size of a TV that isn't drawn as part of a wall. The drawing ignores the real sizes of such TVs, so that it is
 * easy to read.
 */
const SCENE_UNIT_SIZE = {
  landscape: { width: 144, height: 81 },
  portrait: { width: 81, height: 144 },
}

/**
 * Divides a scene's TVs into blocks: one for each wall of several TVs that are all in the scene, and one for each other
 * TV. If two walls share a TV, only the first wall gets a block.
 */
export function groupSceneScreens(items: readonly SceneTv[], walls: readonly Wall[]): SceneBlock[] {
  const inScene = new Set(items.map(({ tvKey }) => tvKey))
  const claimed = new Map<TvKey, SceneBlock>()
  for (const { id, panels: all } of walls) {
    const panels = all.filter(({ tvKey }) => tvKey)
    const isWhole = panels.every(({ tvKey }) => inScene.has(tvKey) && !claimed.has(tvKey))
    if (panels.length < 2 || !isWhole) continue
    const block = wallBlock(id, panels)
    for (const { tvKey } of panels) claimed.set(tvKey, block)
  }
  const blocks = items.map(({ tvKey, orientation }): SceneBlock => {
    const single = { key: tvKey, kind: orientation, ...SCENE_UNIT_SIZE[orientation], tvKeys: [tvKey] }
    return claimed.get(tvKey) ?? single
  })
  return [...new Map(blocks.map((block) => [block.key, block])).values()]
}

function wallBlock(id: string, panels: readonly WallPanel[]): SceneBlock {
  const bounds = wallBounds(panels)
  const [{ orientation }] = panels as [WallPanel]
  return {
    key: `wall:${id}`,
    kind: panels.every((panel) => panel.orientation === orientation) ? orientation : 'wall',
    width: bounds.width,
    height: bounds.height,
    tvKeys: panels.map(({ tvKey }) => tvKey),
    wall: { id, panels, bounds },
  }
}
