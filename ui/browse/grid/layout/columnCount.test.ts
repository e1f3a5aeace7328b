import { expect, test } from 'vitest'
import { assignColumns, layOutColumns, pictureIndexesInArea } from './columnLayout'
import { autoColumnsFor, clampedChoiceOrAutoColumns, mostColumns, parseAndClampColumns } from './columnCount'

test.each([
  [null, 1650, 4],
  [null, 559, 1],
  [8, 700, 3],
  [8, 1900, 8],
  [1, 1200, 2],
  [1, 700, 1],
  [8, 250, 1],
])('with %s chosen columns, a grid of %i px has %i', (chosen, gridWidth, columns) => {
  expect(clampedChoiceOrAutoColumns(chosen, { autoColumns: autoColumnsFor(gridWidth), gridWidth })).toBe(
    columns,
  )
})

test('before any grid has reported its width, all sizes can be chosen', () => {
  expect(clampedChoiceOrAutoColumns(null, { autoColumns: null, gridWidth: null })).toBeNull()
  expect(mostColumns({ autoColumns: null, gridWidth: null })).toBe(8)
})

test.each([
  ['abc', null],
  ['', null],
  [null, null],
  ['3.6', 4],
  [99, 8],
  [-1, 1],
])('the stored value %j is read as %s columns', (stored, columns) => {
  expect(parseAndClampColumns(stored)).toBe(columns)
})

test('the list reads from left to right, and a drag selects pictures only if it touches them', () => {
  // Three columns, each 200 px wide, with gaps of 32 px.
  const layout = layOutColumns(664, 3, [2, 1, 1, 1, 1, 1, 1])
  const touch = (left: number, top: number, right: number, bottom: number) =>
    pictureIndexesInArea(layout, { left, top, right, bottom })
  expect(touch(0, 0, 199, 5000)).toEqual([0, 3, 6])
  expect(touch(0, 101, 700, 131)).toEqual([1, 2])
  expect(touch(201, 0, 231, 5000)).toEqual([])
  expect(touch(0, 133, 700, 133)).toEqual([1, 2, 3])
  expect(layout.height).toBe(100 + 32 + 200 + 32 + 200)
})

test('neighbours in the list are near each other in the grid, and keep their columns when pictures are added', () => {
  // If the columns simply took turns, all tall pictures would be in the first column.
  const shapes = Array.from({ length: 300 }, (_, place) => (place % 3 === 0 ? 0.7 : 1.5))
  const { tops, columnOf, tileWidth } = layOutColumns(1064, 3, shapes)
  const steps = Array.from(tops.slice(1), (top, place) => Math.abs(top - tops[place]!))
  expect(Math.max(...steps)).toBeLessThan(3 * tileWidth)
  expect(columnOf.slice(0, 4)).toEqual([0, 1, 2, 0])

  const measured = [0.5, ...shapes.slice(1), 1, 1]
  expect(assignColumns(3, measured, columnOf).slice(0, 300)).toEqual(columnOf)
})
