import type { Box } from '../../parts/grid/geometry'
import { ART_GRID_GAP } from './gridColumns'

/**
 * Where every picture of the grid lies, drawn or not, in pixels from the grid's top left corner. The order reads
 * across the columns: picture i stands in column i modulo their number.
 */
export interface ColumnLayout {
  columns: number
  tileWidth: number
  tops: Float64Array
  bottoms: Float64Array
  height: number
}

/** The shapes are width by height. */
export function layOutColumns(width: number, columns: number, shapes: readonly number[]): ColumnLayout {
  const count = shapes.length
  const tileWidth = Math.max(0, (width - (columns - 1) * ART_GRID_GAP) / columns)
  const tops = new Float64Array(count)
  const bottoms = new Float64Array(count)
  for (let place = 0; place < count; place++) {
    tops[place] = place < columns ? 0 : bottoms[place - columns]! + ART_GRID_GAP
    bottoms[place] = tops[place]! + tileWidth / shapes[place]!
  }
  const height = bottoms.subarray(Math.max(0, count - columns)).reduce((most, end) => Math.max(most, end), 0)
  return { columns, tileWidth, tops, bottoms, height }
}

export const leftOf = ({ columns, tileWidth }: ColumnLayout, place: number): number =>
  (place % columns) * (tileWidth + ART_GRID_GAP)

/** The pictures that an area touches, as places in the list, in its order. */
export function picturesTouching(layout: ColumnLayout, { left, top, right, bottom }: Box): number[] {
  const { columns, tileWidth, tops, bottoms } = layout
  const places: number[] = []
  for (let column = 0; column < columns; column++) {
    const start = leftOf(layout, column)
    if (start > right || start + tileWidth < left) continue
    for (let place = firstReaching(bottoms, column, columns, top); place < tops.length; place += columns) {
      if (tops[place]! > bottom) break
      places.push(place)
    }
  }
  return places.sort((a, b) => a - b)
}

export const picturesWithin = (layout: ColumnLayout, top: number, bottom: number): number[] =>
  picturesTouching(layout, { left: -Infinity, right: Infinity, top, bottom })

/** The first picture of a column that ends at a height or below it. */
function firstReaching(bottoms: Float64Array, column: number, columns: number, top: number): number {
  let low = 0
  let high = Math.ceil((bottoms.length - column) / columns)
  while (low < high) {
    const middle = (low + high) >> 1
    if (bottoms[column + middle * columns]! < top) low = middle + 1
    else high = middle
  }
  return column + low * columns
}
