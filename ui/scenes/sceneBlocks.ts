import type { Orientation } from '../../shared/bridge/pictures'
import type { Wall, WallPanel } from '../../shared/bridge/settings'
import type { PoolTvKey } from '../../shared/tvKeys'
import { wallBounds, type WallRect } from '../../shared/wallGeometry'

/** A TV of a scene, as far as its picture is laid out. */
export interface SceneTv {
  tvKey: PoolTvKey
  orientation: Orientation
}

export type BlockKind = Orientation | 'wall'

/** What stands together in a drawing of a scene: a whole wall as it hangs, or a single TV. */
export interface SceneBlock {
  key: string
  /** A wall whose TVs all hang alike counts as one of them. */
  kind: BlockKind
  /** In centimetres. */
  width: number
  height: number
  tvKeys: readonly PoolTvKey[]
  wall?: { id: string; panels: readonly WallPanel[]; bounds: WallRect }
}

/** Of a TV by itself, whatever its real size: a home is drawn with TVs that one can compare. */
export const SCENE_UNIT_SIZE = {
  landscape: { width: 144, height: 81 },
  portrait: { width: 81, height: 144 },
}

/** Walls stay whole where all of their TVs are in the scene. Each block has the place of its first TV. */
export function groupSceneScreens(items: readonly SceneTv[], walls: readonly Wall[]): SceneBlock[] {
  const inScene = new Set(items.map(({ tvKey }) => tvKey))
  const claimed = new Map<PoolTvKey, SceneBlock>()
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
