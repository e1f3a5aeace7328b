import type { Box } from '../../parts/grid/geometry'
import { ART_GRID_GAP } from './gridColumns'

/** Where every picture of the grid lies, drawn or not, in pixels from the grid's top left corner. */
export interface ColumnLayout {
  width: number
  tileWidth: number
  /** The column of each picture. */
  columnOf: readonly number[]
  /** The pictures of each column from its top, as places in the list. */
  stacks: readonly number[][]
  tops: Float64Array
  bottoms: Float64Array
  height: number
}

/** In widths of a picture, so that a wider window leaves every picture in its column. */
const gap = 0.1

/** How much longer than the shortest one a column may be and still get a picture. */
const mostAhead = 1

/**
 * The columns of pictures of these shapes, width by height. The order reads across the columns: each gets a picture in
 * its turn. Only a column that is ahead by a square picture leaves its turn to the shortest, or pictures that follow
 * each other would soon hang screens apart. Those that stand already keep their columns.
 */
export function dealIntoColumns(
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
  columnOf: readonly number[] = dealIntoColumns(columns, shapes),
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

export const leftOf = ({ columnOf, tileWidth }: ColumnLayout, place: number): number =>
  columnOf[place]! * (tileWidth + ART_GRID_GAP)

/** The picture that lies some steps below another one in its column, or above it. */
export function stepDown(
  { columnOf, stacks }: ColumnLayout,
  place: number,
  steps: number,
): number | undefined {
  const stack = stacks[columnOf[place]!]!
  return stack[stack.indexOf(place) + steps]
}

/** The pictures that an area touches, as places in the list, in its order. */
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

/** Where in a column the pictures begin that end at a height or below it. */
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
