/**
 * Attributes by which the zoom finds a grid of thumbnails, its columns and its items. A CSS grid needs no `column`
 * marks, because its columns can be read from its style.
 */
export const gridMarks = {
  grid: { 'data-zoom-grid': '' },
  column: { 'data-zoom-column': '' },
  /** Marks the element that moves and scales as a whole: a picture with its texts and buttons. */
  item: { 'data-zoom-item': '' },
}

export const gridSelector = '[data-zoom-grid]'
export const itemSelector = '[data-zoom-item]'

/** The number of columns that a grid shows now. 0 if the element is no grid. */
export function countColumns(grid: Element): number {
  const columns = grid.querySelectorAll('[data-zoom-column]').length
  if (columns) return columns
  const tracks = getComputedStyle(grid).gridTemplateColumns
  return !tracks || tracks === 'none' ? 0 : tracks.split(' ').length
}
