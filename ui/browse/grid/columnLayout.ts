import type { Box } from '../../parts/grid/geometry'
import { ART_GRID_GAP } from './gridColumns'

/**
 * The positions of all pictures in the grid, also of those that aren't rendered, in pixels from its top left corner.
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
 * The gap below each picture that is assumed while columns are chosen, as a fraction of the picture's width. A gap in
 * pixels would move pictures to other columns when the window gets wider.
 */
const gap = 0.1

/**
 * A column gets no more pictures while it is longer than the shortest column by more than this. The unit is the width
 * of a picture.
 */
const mostAhead = 1

/**
 * Chooses a column for each picture, given the shapes (width by height). The columns get pictures in turns, so that the
 * list reads from left to right. If a column is much longer than the shortest one, the shortest one gets the picture
 * instead. Otherwise, neighbours in the list could be several screens apart. `standing` contains the columns of
 * pictures that already have one.
 */
export function chooseColumnOfEach(
  columns: number,
  shapes: readonly number[],
  standing: readonly number[] = [],
): number[] {
  const ends = new Array<number>(columns).fill(0)
  return shapes.map((shape, place) => {
    const column = standing[place] ?? nextColumn(ends, place % columns)
    ends[column]! += 1 / shape + gap
    return column
  })
}

function nextColumn(ends: readonly number[], inTurn: number): number {
  const shortest = Math.min(...ends)
  return ends[inTurn]! - shortest > mostAhead ? ends.indexOf(shortest) : inTurn
}

export function layOutColumns(
  width: number,
  columns: number,
  shapes: readonly number[],
  columnOf: readonly number[] = chooseColumnOfEach(columns, shapes),
): ColumnLayout {
  const tileWidth = Math.max(0, (width - (columns - 1) * ART_GRID_GAP) / columns)
  const tops = new Float64Array(shapes.length)
  const bottoms = new Float64Array(shapes.length)
  const stacks = Array.from({ length: columns }, (): number[] => [])
  columnOf.forEach((column, place) => {
    const stack = stacks[column]!
    tops[place] = stack.length === 0 ? 0 : bottoms[stack.at(-1)!]! + ART_GRID_GAP
    bottoms[place] = tops[place]! + tileWidth / shapes[place]!
    stack.push(place)
  })
  const height = Math.max(0, ...stacks.map((stack) => bottoms[stack.at(-1) ?? -1] ?? 0))
  return { width, tileWidth, columnOf, stacks, tops, bottoms, height }
}

export const leftEdgeOf = ({ columnOf, tileWidth }: ColumnLayout, place: number): number =>
  columnOf[place]! * (tileWidth + ART_GRID_GAP)

/** The picture that is `steps` below the given one in the same column, or above it if `steps` is negative. */
export function pictureBelow(
  { columnOf, stacks }: ColumnLayout,
  place: number,
  steps: number,
): number | undefined {
  const stack = stacks[columnOf[place]!]!
  return stack[stack.indexOf(place) + steps]
}

/** The pictures that an area touches, as indexes in the list, in the list's order. */
export function picturesTouching(layout: ColumnLayout, { left, top, right, bottom }: Box): number[] {
  const { stacks, tileWidth, tops, bottoms } = layout
  const places: number[] = []
  for (const [column, stack] of stacks.entries()) {
    const start = column * (tileWidth + ART_GRID_GAP)
    if (start > right || start + tileWidth < left) continue
    for (let index = firstReaching(bottoms, stack, top); index < stack.length; index++) {
      const place = stack[index]!
      if (tops[place]! > bottom) break
      places.push(place)
    }
  }
  return places.sort((a, b) => a - b)
}

export const picturesWithin = (layout: ColumnLayout, top: number, bottom: number): number[] =>
  picturesTouching(layout, { left: -Infinity, right: Infinity, top, bottom })

/** Finds the first picture in a column whose bottom is at `top` or below it. */
function firstReaching(bottoms: Float64Array, stack: readonly number[], top: number): number {
  let low = 0
  let high = stack.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (bottoms[stack[middle]!]! < top) low = middle + 1
    else high = middle
  }
  return low
}
