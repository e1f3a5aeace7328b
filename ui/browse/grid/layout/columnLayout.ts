import type { Box } from '../../../parts/grid/geometry'
import { ART_GRID_GAP } from './columnCount'

/**
 * The positions of all pictures in the grid, also of those that aren't rendered, in pixels from the grid's top left
 * corner.
 */
export interface ColumnLayout {
  width: number
  tileWidth: number
  /** The column of each picture. */
  columnOf: readonly number[]
  /** The pictures of each column from top to bottom, as indexes in the list. */
  stacks: readonly number[][]
  tops: Float64Array
  bottoms: Float64Array
  height: number
}

/**
 * The gap below each picture, as a fraction of the picture's width. It is only used to assign pictures to columns: with
 * a gap in pixels, pictures would change their column when the window gets wider.
 */
const gap = 0.1

/**
 * A column gets no more pictures while it is longer than the shortest column by more than this. The unit is a picture's
 * width.
 */
const mostAhead = 1

/**
 * Assigns each picture to a column, given the pictures' shapes (width divided by height). The columns take turns, so
 * that the list reads from left to right. But if a column is much longer than the shortest one, the shortest one gets
 * the picture, so that neighbours in the list aren't several screens apart. Pictures with a column in `assignedBefore`
 * keep it.
 */
export function assignColumns(
  columns: number,
  shapes: readonly number[],
  assignedBefore: readonly number[] = [],
): number[] {
  const ends = new Array<number>(columns).fill(0)
  return shapes.map((shape, pictureIndex) => {
    const column = assignedBefore[pictureIndex] ?? nextColumn(ends, pictureIndex % columns)
    ends[column]! += 1 / shape + gap
    return column
  })
}

function nextColumn(ends: readonly number[], inTurn: number): number {
  const shortest = Math.min(...ends)
  return ends[inTurn]! - shortest > mostAhead ? ends.indexOf(shortest) : inTurn
}

/** `columnOf` has the column of every picture, as `assignColumns` returns it. */
export function layOutColumns(
  width: number,
  columns: number,
  shapes: readonly number[],
  columnOf: readonly number[] = assignColumns(columns, shapes),
): ColumnLayout {
  const tileWidth = Math.max(0, (width - (columns - 1) * ART_GRID_GAP) / columns)
  const tops = new Float64Array(shapes.length)
  const bottoms = new Float64Array(shapes.length)
  const stacks = Array.from({ length: columns }, (): number[] => [])
  columnOf.forEach((column, pictureIndex) => {
    const stack = stacks[column]!
    tops[pictureIndex] = stack.length === 0 ? 0 : bottoms[stack.at(-1)!]! + ART_GRID_GAP
    bottoms[pictureIndex] = tops[pictureIndex]! + tileWidth / shapes[pictureIndex]!
    stack.push(pictureIndex)
  })
  const height = Math.max(0, ...stacks.map((stack) => bottoms[stack.at(-1) ?? -1] ?? 0))
  return { width, tileWidth, columnOf, stacks, tops, bottoms, height }
}

export const leftEdgeOfPicture = ({ columnOf, tileWidth }: ColumnLayout, pictureIndex: number): number =>
  columnOf[pictureIndex]! * (tileWidth + ART_GRID_GAP)

/** The picture that is `steps` pictures below the given one in the same column, or above it if `steps` is negative. */
export function pictureIndexBelow(
  { columnOf, stacks }: ColumnLayout,
  pictureIndex: number,
  steps: number,
): number | undefined {
  const stack = stacks[columnOf[pictureIndex]!]!
  return stack[stack.indexOf(pictureIndex) + steps]
}

/**
 * The pictures that an area touches, as indexes in the list, in the list's order. Without `left` and `right`, the area
 * is as wide as the grid.
 */
export function pictureIndexesInArea(
  layout: ColumnLayout,
  { left = -Infinity, top, right = Infinity, bottom }: Pick<Box, 'top' | 'bottom'> & Partial<Box>,
): number[] {
  const { stacks, tileWidth, tops, bottoms } = layout
  const found: number[] = []
  for (const [column, stack] of stacks.entries()) {
    const start = column * (tileWidth + ART_GRID_GAP)
    if (start > right || start + tileWidth < left) continue
    for (let index = indexOfFirstReaching(bottoms, stack, top); index < stack.length; index++) {
      const pictureIndex = stack[index]!
      if (tops[pictureIndex]! > bottom) break
      found.push(pictureIndex)
    }
  }
  return found.sort((a, b) => a - b)
}

/** Finds the first picture in a column whose bottom is at `top` or below it. */
function indexOfFirstReaching(bottoms: Float64Array, stack: readonly number[], top: number): number {
  let low = 0
  let high = stack.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (bottoms[stack[middle]!]! < top) low = middle + 1
    else high = middle
  }
  return low
}
