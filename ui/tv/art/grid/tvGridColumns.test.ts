// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import {
  clampTvGridColumns,
  defaultTvGridColumns,
  getTvGridMaxColumns,
  readTvGridColumns,
  saveTvGridColumns,
  tvGridColumnsAfterZoom,
} from './tvGridColumns'

afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

test.each([
  ['landscape', 1000, 4],
  ['portrait', 1000, 6],
  ['landscape', 300, 2],
  ['portrait', 300, 2],
  ['landscape', 1366, 6],
  ['portrait', 1366, 8],
  ['portrait', null, 8],
] as const)('a %s grid of %s px holds at most %s columns', (orientation, width, most) => {
  expect(getTvGridMaxColumns(orientation, width)).toBe(most)
})

test.each([
  ['abc', 'landscape', 1000, null],
  ['0', 'landscape', 1000, 2],
  ['0', 'landscape', 700, 1],
  ['0', 'portrait', 700, 2],
  ['12', 'portrait', 1000, 6],
] as const)('a stored "%s" shows in a %s grid of %s px as %s', (stored, orientation, width, shown) => {
  localStorage.setItem(`tvScreen.gridColumns.${orientation}`, stored)
  expect(clampTvGridColumns(readTvGridColumns(orientation), orientation, width)).toBe(shown)
})

test('each orientation stores its own column count, and a failing storage stores none', () => {
  saveTvGridColumns('landscape', 3)
  expect([readTvGridColumns('landscape'), readTvGridColumns('portrait')]).toEqual([3, null])
  const fail = () => {
    throw new Error('Full')
  }
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(fail)
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(fail)
  saveTvGridColumns('landscape', 4)
  expect(readTvGridColumns('landscape')).toBeNull()
})

test('zooming changes the number of columns only within the limits for the width', () => {
  expect(tvGridColumnsAfterZoom(3, 'in', 'landscape', 1000)).toBe(2)
  expect(tvGridColumnsAfterZoom(2, 'in', 'landscape', 1000)).toBe(2)
  expect(tvGridColumnsAfterZoom(4, 'out', 'landscape', 1000)).toBe(4)
})

test('without a stored choice the number of columns depends on the window size', () => {
  const columns = (orientation: 'landscape' | 'portrait', paneWidth: number, windowWidth: number) =>
    defaultTvGridColumns(orientation, { gridWidth: 400, paneWidth, windowWidth })
  expect([700, 760, 1400].map((width) => columns('landscape', width, 2000))).toEqual([2, 3, 4])
  expect([700, 800, 1200, 1700].map((width) => columns('portrait', 400, width))).toEqual([2, 4, 5, 6])
})
