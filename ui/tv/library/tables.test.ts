// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { colorToneSwatch, formatSlideshowInterval } from '../settings/settingOptions'
import { isFullFrameArtItem, moveCurrentArtFirst, withMatteForIds } from './artItems'
import {
  clampTvGridColumns,
  defaultTvGridColumns,
  getTvGridMaxColumns,
  readTvGridColumns,
  saveTvGridColumns,
  stepTvGridColumns,
} from './gridColumns'
import { findMatteColor, matteColorToHex } from './mattes'
import { toPhotoFilterOption } from './photoFilters'

// A stored column count would leak into the next test, and so would the Storage methods that one
// test replaces by failing ones.
afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

// A width of null stands for a grid that has not been measured. In portrait it allows 8 columns,
// as many as 1366 px does.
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

// Text that is no number reads as null and stays null. Numbers are pulled into the range for the
// width: "12" falls to 6 in a portrait grid of 1000 px, while "0" rises to 2 there in landscape,
// but only to 1 at 700 px.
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

test('each orientation keeps its own count, and storage that fails keeps none', () => {
  saveTvGridColumns('landscape', 3)
  expect([readTvGridColumns('landscape'), readTvGridColumns('portrait')]).toEqual([3, null])
  // Both reading and writing throw from here on. Saving must swallow the error, and reading must
  // give null although a 3 was stored before.
  const fail = () => {
    throw new Error('Full')
  }
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(fail)
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(fail)
  saveTvGridColumns('landscape', 4)
  expect(readTvGridColumns('landscape')).toBeNull()
})

// Zooming in means fewer and larger pieces. At 1000 px a landscape grid goes from 2 to 4 columns,
// so a step beyond either end returns the count unchanged.
test('a step stays within what the width allows', () => {
  expect(stepTvGridColumns(3, 'in', 'landscape', 1000)).toBe(2)
  expect(stepTvGridColumns(2, 'in', 'landscape', 1000)).toBe(2)
  expect(stepTvGridColumns(4, 'out', 'landscape', 1000)).toBe(4)
})

test('without a choice the grid follows the window', () => {
  const columns = (orientation: 'landscape' | 'portrait', paneWidth: number, windowWidth: number) =>
    defaultTvGridColumns(orientation, { gridWidth: 400, paneWidth, windowWidth })
  // Only the pane's width varies for landscape, with the window fixed at 2000 px. The portrait
  // line does the reverse and varies the window beside a pane of 400 px.
  expect([700, 760, 1400].map((width) => columns('landscape', width, 2000))).toEqual([2, 3, 4])
  expect([700, 800, 1200, 1700].map((width) => columns('portrait', 400, width))).toEqual([2, 4, 5, 6])
})

// Channels are clamped and may be text: 300 becomes 255 (ff), "12" becomes 0c, and "x", which is
// no number, falls back to 128 (80).
test.each([
  [{ R: 300, G: '12', B: 'x' }, '#ff0c80'],
  [{ R: 39, G: 53, B: 74 }, '#27354a'],
])('%j is %s', (color, hex) => {
  expect(matteColorToHex(color)).toBe(hex)
})

test('the colours of the TV come before the usual ones', () => {
  expect(findMatteColor('polar')).toMatchObject({ R: 232 })
  // The same id is found in both lists, and the red value tells which one won: 1 from the TV, 232
  // from the built-in list.
  expect(findMatteColor('polar', [{ color: 'polar', R: 1, G: 1, B: 1 }])).toMatchObject({ R: 1 })
  expect(findMatteColor('')).toBeNull()
})

// A filter may be a plain string or an object with an id. One without an id gives null, so that it
// can't become an option without a value.
test.each([
  ['None', { value: 'None', label: 'None (Original)' }],
  [{ id: 'Ink' }, { value: 'Ink', label: 'Ink' }],
  [{}, null],
])('the filter %j is offered as %j', (filter, option) => {
  expect(toPhotoFilterOption(filter)).toEqual(option)
})

// Numbers may come as text. Values as far out as 9 and -7 still get a colour, while a word gives
// null.
test.each([
  [-2, 'rgb(177, 196, 216)'],
  ['0', 'rgb(224, 224, 224)'],
  [3, 'rgb(217, 191, 142)'],
  [9, 'rgb(212, 169, 87)'],
  [-7, 'rgb(107, 155, 204)'],
  ['warm', null],
])('the colour tone %s looks like %s', (tone, color) => {
  expect(colorToneSwatch(tone)).toBe(color)
})

test.each([
  [45, '45 min'],
  [60, '1 hr'],
  [120, '2 hrs'],
  [1440, '1 day'],
  [10080, '7 days'],
])('%s minutes read %s', (minutes, text) => {
  expect(formatSlideshowInterval(minutes)).toBe(text)
})

// The sizes may be text, and either orientation will do. A square of 3840 is refused although no
// side is too short, and so is a piece without a size.
test('only a piece as large as the panel takes a mat', () => {
  expect(isFullFrameArtItem({ width: '3840', height: 2160 })).toBe(true)
  expect(isFullFrameArtItem({ width: 2160, height: 3840 })).toBe(true)
  expect(isFullFrameArtItem({ width: 3840, height: 3840 })).toBe(false)
  expect(isFullFrameArtItem({})).toBe(false)
})

test('a changed mat is noted, also for a piece that nobody has asked about', () => {
  const before = new Map([['a', { contentId: 'a', filterId: 'Ink' }]])
  expect([...withMatteForIds(before, ['a', 'b'], 'modern').values()]).toEqual([
    { contentId: 'a', filterId: 'Ink', matteId: 'modern' },
    { contentId: 'b', matteId: 'modern' },
  ])
  // The old map and its entries must stay as they were: the change belongs in copies, so whoever
  // holds the earlier map sees no difference.
  expect(before.get('a')).not.toHaveProperty('matteId')
})

test('the piece on screen comes first, the others keep their order', () => {
  const items = [...'abcde'].map((content_id) => ({ content_id }))
  expect(
    moveCurrentArtFirst(items, 'c')
      .map(({ content_id }) => content_id)
      .join(''),
  ).toBe('cabde')
  // When no piece has the id, the same array comes back rather than a copy.
  expect(moveCurrentArtFirst(items, 'x')).toBe(items)
})
