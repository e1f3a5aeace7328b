import type { Box } from '../../../parts/grid/geometry'
import { TV_GRID_GAP } from './tvGridColumns'

/**
 * The numbers from which the position of each tile is calculated, also of tiles that aren't rendered. Sizes are in
 * pixels.
 */
interface GridLayout {
  count: number
  columns: number
  tileWidth: number
  tileHeight: number
}

export interface Range {
  first: number
  /** The index of the last row plus 1. */
  end: number
}

export function layOutGrid(width: number, columns: number, tileAspect: number, count: number): GridLayout {
  const tileWidth = Math.max(0, (width - (columns - 1) * TV_GRID_GAP) / columns)
  return { count, columns, tileWidth, tileHeight: tileWidth / tileAspect }
}

export const rowHeightWithGap = ({ tileHeight }: GridLayout) => tileHeight + TV_GRID_GAP
const rowCount = ({ count, columns }: GridLayout) => Math.ceil(count / columns)
export const gridHeight = (layout: GridLayout) =>
  Math.max(0, rowCount(layout) * rowHeightWithGap(layout) - TV_GRID_GAP)

/** The rows that overlap the part of the grid between `top` and `bottom`. */
export function rowsWithin(layout: GridLayout, top: number, bottom: number): Range {
  const height = rowHeightWithGap(layout)
  const rows = rowCount(layout)
  const first = Math.min(rows, Math.max(0, Math.ceil((top - layout.tileHeight) / height)))
  return { first, end: Math.max(first, Math.min(rows, Math.floor(bottom / height) + 1)) }
}

/** The indexes of all tiles that overlap an area. */
export function tileIndexesInArea(layout: GridLayout, { left, top, right, bottom }: Box): number[] {
  const { columns, tileWidth, count } = layout
  const rows = rowsWithin(layout, top, bottom)
  const reached = Array.from({ length: columns }, (_, column) => column).filter((column) => {
    const start = column * (tileWidth + TV_GRID_GAP)
    return start <= right && start + tileWidth >= left
  })
  const places: number[] = []
  for (let row = rows.first; row < rows.end; row++) {
    for (const column of reached) if (row * columns + column < count) places.push(row * columns + column)
  }
  return places
}

/**
 * The scroll position at which the same tiles stay in view after a change of the layout. The tiles that were `fixedAt`
 * pixels below the top of the view are there afterwards, too.
 */
export function scrollTopAfterRelayout(
  before: GridLayout,
  after: GridLayout,
  scrollTop: number,
  fixedAt = 0,
): number {
  if (scrollTop <= 0 && fixedAt === 0) return 0
  const row = (scrollTop + fixedAt) / rowHeightWithGap(before)
  const tile = Math.floor(row) * before.columns
  const rowAfter = Math.floor(tile / after.columns) + (row % 1)
  return Math.max(0, rowAfter * rowHeightWithGap(after) - fixedAt)
}
