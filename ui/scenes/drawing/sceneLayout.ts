import type { Size } from '../../../shared/bridge/pictures'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { BEZEL_WIDTH_CM, panelRect, wallBounds } from '../../../shared/walls/wallGeometry'
import { groupSceneScreens, type BlockKind, type SceneBlock, type SceneTv } from './sceneBlocks'

export interface ScreenRect {
  left: number
  top: number
  width: number
  height: number
}

/** The positions of TVs and walls in a drawing, in pixels. The rectangle of a screen doesn't include its bezel. */
export interface SceneLayout {
  rects: ReadonlyMap<TvKey, ScreenRect>
  /** The rectangle around each wall that is drawn with its own arrangement, by the wall's id. */
  walls: ReadonlyMap<string, ScreenRect>
  bezel: number
}

export interface LayoutOptions {
  /**
   * The space above a row for the names of its TVs. A row with a wall gets twice this space, because the wall's name is
   * there, too.
   */
  labelPx?: number
  marginPx?: number
  walls?: readonly Wall[]
}

const SCENE_LABEL_PX = 28
const SCENE_MARGIN_PX = 48
/** The gaps between blocks and between rows, in centimetres. */
const SCENE_BLOCK_GAP = 24
const SCENE_ROW_GAP = 14
/**
 * With up to this number of blocks, all ways to divide them into rows are tried. With more, all rows except the last
 * get the same number of blocks.
 */
const SCENE_EXHAUSTIVE_LIMIT = 12
const TOLERANCE = 1e-9

const SCENE_KIND_ORDERS: readonly (readonly BlockKind[])[] = [
  ['portrait', 'landscape', 'wall'],
  ['landscape', 'portrait', 'wall'],
  ['wall', 'portrait', 'landscape'],
  ['wall', 'landscape', 'portrait'],
]

type Row = readonly SceneBlock[]
type Space = Required<Pick<LayoutOptions, 'labelPx' | 'marginPx'>> & { box: Size }

interface ScoredRows {
  rows: readonly Row[]
  scale: number
  heightPx: number
  /** The difference between the widest and the narrowest row, in centimetres. */
  spread: number
}

/**
 * Arranges a scene's TVs in rows, as large as possible. TVs of the same orientation share rows. The TVs of a wall stay
 * together if all of them are in the scene.
 */
export function layoutSceneScreens(
  items: readonly SceneTv[],
  box: Size,
  { labelPx = SCENE_LABEL_PX, marginPx = SCENE_MARGIN_PX, walls = [] }: LayoutOptions = {},
): SceneLayout | null {
  if (items.length === 0 || !box.width || !box.height) return null
  const space = { labelPx, marginPx, box }
  const blocks = groupSceneScreens(items, walls)
  const tried = new Set<string>()
  let best: ScoredRows | null = null
  for (const kinds of SCENE_KIND_ORDERS) {
    const ordered = kinds.flatMap((kind) => blocks.filter((block) => block.kind === kind))
    const sequence = JSON.stringify(ordered.map(({ key }) => key))
    if (tried.has(sequence)) continue
    tried.add(sequence)
    const rows = bestSceneRows(ordered, space)
    if (!best || rows.scale > best.scale + TOLERANCE) best = rows
  }
  return placeRows(best!, space)
}

/** Arranges the TVs of a single wall as they hang, as large as possible. */
export function layoutWallScreens(
  panels: readonly WallPanel[],
  box: Size,
  { marginPx = SCENE_MARGIN_PX }: Pick<LayoutOptions, 'marginPx'> = {},
): Omit<SceneLayout, 'walls'> | null {
  if (panels.length === 0 || !box.width || !box.height) return null
  const bounds = wallBounds(panels)
  const fitting = (side: 'width' | 'height') =>
    (box[side] - 2 * marginPx) / (bounds[side] + 2 * BEZEL_WIDTH_CM)
  const scale = Math.max(0, Math.min(fitting('width'), fitting('height')))
  const left = (box.width - bounds.width * scale) / 2
  const top = (box.height - bounds.height * scale) / 2
  return {
    rects: new Map(panels.map((panel) => [panel.tvKey, placePanel(panel, bounds, { left, top, scale })])),
    bezel: BEZEL_WIDTH_CM * scale,
  }
}

/**
 * The distance from a screen or wall to its nearest neighbour in the row, or Infinity if it has none. A label may be
 * wider than its screen by this distance: half of it on each side.
 */
export function gapToNeighbour(one: ScreenRect, all: Iterable<ScreenRect>): number {
  const gaps = [...all]
    .filter(({ top, height }) => top < one.top + one.height && one.top < top + height)
    .map(({ left, width }) => Math.max(left - (one.left + one.width), one.left - (left + width)))
  return Math.min(...gaps.filter((gap) => gap > -1))
}

/**
 * The rows in which the TVs are drawn largest. Blocks of different kinds don't share a row, unless there are only two
 * blocks.
 */
function bestSceneRows(blocks: Row, space: Space): ScoredRows {
  const isMixed = (row: Row) => row.some(({ kind }) => kind !== row[0]!.kind)
  const isTidy = (rows: readonly Row[]) => !rows.some(isMixed) || (rows.length === 1 && rows[0]!.length <= 2)
  let best: ScoredRows | null = null
  for (const rows of sceneRowSplits(blocks).filter(isTidy)) {
    const scored = scoreSceneRows(rows, space)
    const gain = best ? scored.scale - best.scale : Infinity
    if (gain > TOLERANCE || (gain >= -TOLERANCE && scored.spread < best!.spread)) best = scored
  }
  // There is always a result, because each block can have its own row.
  return best!
}

/**
 * All possible ways to divide the blocks into rows. For many blocks, only those in which all rows except the last have
 * the same number of blocks.
 */
function sceneRowSplits(blocks: Row): Row[][] {
  const count = blocks.length
  if (count > SCENE_EXHAUSTIVE_LIMIT) {
    return blocks.map((_, index) => {
      const perRow = Math.ceil(count / (index + 1))
      const starts = blocks.flatMap((_, place) => (place % perRow === 0 ? [place] : []))
      return starts.map((start) => blocks.slice(start, start + perRow))
    })
  }
  return Array.from({ length: 2 ** (count - 1) }, (_, breaks) => {
    const rows: SceneBlock[][] = [[]]
    blocks.forEach((block, place) => {
      if (place > 0 && breaks & (1 << (place - 1))) rows.push([])
      rows.at(-1)!.push(block)
    })
    return rows
  })
}

const rowWidth = (row: Row) =>
  row.reduce((sum, { width }) => sum + width + 2 * BEZEL_WIDTH_CM, SCENE_BLOCK_GAP * (row.length - 1))
const heightOfTallest = (row: Row) => Math.max(...row.map(({ height }) => height))
const rowHeight = (row: Row) => heightOfTallest(row) + 2 * BEZEL_WIDTH_CM
const labelSpace = (row: Row, labelPx: number) => (row.some(({ wall }) => wall) ? 2 * labelPx : labelPx)

function scoreSceneRows(rows: readonly Row[], { box, labelPx, marginPx }: Space): ScoredRows {
  const widths = rows.map(rowWidth)
  const height = rows.reduce((sum, row) => sum + rowHeight(row), SCENE_ROW_GAP * (rows.length - 1))
  const labels = rows.reduce((sum, row) => sum + labelSpace(row, labelPx), 0)
  const widest = Math.max(...widths)
  const scale = Math.max(
    0,
    Math.min((box.width - 2 * marginPx) / widest, (box.height - 2 * marginPx - labels) / height),
  )
  return { rows, scale, heightPx: height * scale + labels, spread: widest - Math.min(...widths) }
}

/** Calculates the position of each screen and wall. The blocks of a row have the same lower edge. */
function placeRows({ rows, scale, heightPx }: ScoredRows, { box, labelPx }: Space): SceneLayout {
  const rects = new Map<TvKey, ScreenRect>()
  const walls = new Map<string, ScreenRect>()
  const bezel = BEZEL_WIDTH_CM * scale
  let y = (box.height - heightPx) / 2
  for (const row of rows) {
    const baseline = y + labelSpace(row, labelPx) + bezel + heightOfTallest(row) * scale
    let x = (box.width - rowWidth(row) * scale) / 2
    for (const { key, width, height, wall } of row) {
      const rect = {
        left: x + bezel,
        top: baseline - height * scale,
        width: width * scale,
        height: height * scale,
      }
      if (!wall) rects.set(key, rect)
      else {
        walls.set(wall.id, rect)
        for (const panel of wall.panels) {
          rects.set(panel.tvKey, placePanel(panel, wall.bounds, { ...rect, scale }))
        }
      }
      x += (width + 2 * BEZEL_WIDTH_CM + SCENE_BLOCK_GAP) * scale
    }
    y += labelSpace(row, labelPx) + (rowHeight(row) + SCENE_ROW_GAP) * scale
  }
  return { rects, walls, bezel }
}

function placePanel(
  panel: WallPanel,
  bounds: { x: number; y: number },
  { left, top, scale }: { left: number; top: number; scale: number },
): ScreenRect {
  const { x, y, width, height } = panelRect(panel)
  return {
    left: left + (x - bounds.x) * scale,
    top: top + (y - bounds.y) * scale,
    width: width * scale,
    height: height * scale,
  }
}
