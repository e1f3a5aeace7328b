/*
 * Checks the geometry of the tile grid: which rows and tiles an area reaches, and where the view
 * scrolls when the number of columns changes. The tests share one layout, which none of them
 * modifies.
 */
import { expect, test } from 'vitest'
import { gridHeight, layOutGrid, rowsWithin, tileIndexesInArea, scrollTopAfterRelayout } from './tvGridLayout'

/**
 * 20 tiles of 200 × 100 pixels in three columns, so there are seven rows. The gap of 24 pixels makes each row 124
 * pixels high.
 */
const layout = layOutGrid(648, 3, 2, 20)

test('finds the rows that overlap the visible area', () => {
  expect(gridHeight(layout)).toBe(7 * 124 - 24)
  expect(rowsWithin(layout, 0, 300)).toEqual({ first: 0, end: 3 })
  // The first row ends at 100 and the second begins at 124, so the range is empty.
  expect(rowsWithin(layout, 101, 123)).toEqual({ first: 1, end: 1 })
  expect(rowsWithin(layout, 5000, 6000)).toEqual({ first: 7, end: 7 })
})

test('a drag selects the tiles that it touches, and none if it touches only a gap', () => {
  const touch = (left: number, top: number, right: number, bottom: number) =>
    tileIndexesInArea(layout, { left, top, right, bottom })
  expect(touch(210, 10, 230, 130)).toEqual([1, 4])
  expect(touch(201, 0, 223, 5000)).toEqual([])
  // Row 6 has only the tiles 18 and 19, so place 20 is left out.
  expect(touch(0, 744, 700, 900)).toEqual([18, 19])
})

test('the pictures at the top stay at the top when the number of columns changes', () => {
  const wider = layOutGrid(648, 2, 2, 20)
  expect(scrollTopAfterRelayout(layout, wider, 0)).toBe(0)
  const top = scrollTopAfterRelayout(layout, wider, 4 * 124)
  // Two columns make rows of 180 pixels: tile 12 moves from row 4 to row 6, at 1080.
  expect(rowsWithin(wider, top, top).first * 2).toBe(12)
  expect(scrollTopAfterRelayout(wider, layout, top)).toBeCloseTo(4 * 124)
})
