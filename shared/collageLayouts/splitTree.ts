/**
 * An area that is divided between its children, which lie side by side ("row") or below each other ("col"). A child
 * that is a number stands for the slot with this index.
 */
export interface CollageSplitNode {
  readonly id: string
  readonly dir: 'row' | 'col'
  /** The fraction of the area that each child gets until the user moves a divider. */
  readonly sizes: readonly number[]
  readonly children: readonly (CollageSplitNode | number)[]
}

/**
 * A rectangle inside the collage's outer border. The values are fractions (0..1) of the width and height inside this
 * border.
 */
export interface UnitRect {
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

/**
 * The areas that the user has divided differently by moving dividers. For the `id` of each area, this record contains
 * the fractions that the area's children get.
 */
export type CollageSplits = Readonly<Record<string, readonly number[]>>

/** The line between two neighbouring children of an area. `index` is the index of the first of the two children. */
export interface SplitLine {
  nodeId: string
  index: number
  orientation: 'vertical' | 'horizontal'
  /**
   * For a vertical line, `position` is its x coordinate, and `start` and `end` are the y coordinates of its ends. For a
   * horizontal line, x and y are exchanged.
   */
  position: number
  start: number
  end: number
  /**
   * The width of the area for a vertical line, or its height for a horizontal line. Dragging the line by d changes the
   * fractions of the two children by d / span.
   */
  span: number
}

/** The smallest fraction of an area that a child can have. */
export const MIN_SPLIT_SHARE = 0.15

const SHARE_TOLERANCE = 0.000001

/**
 * Scales the sizes of an area's children so that their sum is about 1, and rounds them to four decimals. Returns
 * `defaults` if the number of sizes is wrong, or if a size is invalid or too small.
 */
export function normalizeSizes(candidate: unknown, defaults: readonly number[]): readonly number[] {
  if (!Array.isArray(candidate) || candidate.length !== defaults.length) return defaults
  const given = candidate.map(Number)
  if (!given.every((size) => Number.isFinite(size) && size > 0)) return defaults
  const sum = given.reduce((total, size) => total + size, 0)
  const shares = given.map((size) => size / sum)
  if (shares.some((share) => share < MIN_SPLIT_SHARE - SHARE_TOLERANCE)) return defaults
  return shares.map((share) => Math.floor(share * 10000 + 0.5) / 10000)
}

/** Calculates the positions of all slots and of the lines between them. The lines are in depth-first order. */
export function resolveLayout(
  tree: CollageSplitNode,
  splits: CollageSplits = {},
): { cells: UnitRect[]; dividers: SplitLine[] } {
  const cells: UnitRect[] = []
  const dividers: SplitLine[] = []

  const walk = (node: CollageSplitNode | number, rect: UnitRect) => {
    if (typeof node === 'number') {
      cells[node] = rect
      return
    }
    const { x, y, w, h } = rect
    const { id: nodeId, dir, children } = node
    const sizes = normalizeSizes(splits[nodeId], node.sizes)
    let offset = 0
    children.forEach((child, index) => {
      const isLast = index === children.length - 1
      // Rounded fractions may add up to 0.9999, so the last child gets the whole rest of the area.
      const share = isLast ? 1 - offset : sizes[index]!
      if (dir === 'row') walk(child, { x: x + offset * w, y, w: share * w, h })
      else walk(child, { x, y: y + offset * h, w, h: share * h })
      offset += share
      if (isLast) return
      const line: Omit<SplitLine, 'nodeId' | 'index'> =
        dir === 'row'
          ? { orientation: 'vertical', position: x + offset * w, start: y, end: y + h, span: w }
          : { orientation: 'horizontal', position: y + offset * h, start: x, end: x + w, span: h }
      dividers.push({ nodeId, index, ...line })
    })
  }

  walk(tree, { x: 0, y: 0, w: 1, h: 1 })
  return { cells, dividers }
}

export const childSplitNodes = (tree: CollageSplitNode): CollageSplitNode[] =>
  tree.children.filter((child) => typeof child !== 'number')

/** Lists all divided areas of a tree. Each area comes before its children. */
export const collectLayoutNodes = (tree: CollageSplitNode): CollageSplitNode[] => [
  tree,
  ...childSplitNodes(tree).flatMap(collectLayoutNodes),
]
