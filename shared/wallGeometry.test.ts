/*
 * Checks how TVs are arranged, read, spaced and snapped on a wall, and how one picture is cut up
 * across them. Panels come from `hang`, which gives a 65-inch landscape TV unless a case overrides
 * it. Places are in centimetres from the top left corner, rounded to a millimetre, and the boxes
 * of a picture are in whole pixels.
 */
import { expect, test } from 'vitest'
import type { WallPanel } from './bridge/settings'
import {
  arrangePanels,
  clampFraming,
  clampGapCm,
  guessSizeInches,
  panelsInWallOrder,
  panelsTooClose,
  respacePanels,
  snapPanel,
  splitImageAcrossWall,
  type WallLayout,
} from './wallGeometry'

const hang = (tvKey: string, x: number, y: number, rest: Partial<WallPanel> = {}): WallPanel => ({
  tvKey,
  x,
  y,
  sizeInches: 65,
  orientation: 'landscape',
  ...rest,
})
const places = (panels: WallPanel[]) => panels.map(({ tvKey, x, y }) => [tvKey, x, y])

test.each([
  [3, 5],
  ['12', 12],
  ['wide', 5],
  [undefined, 5],
  [250, 250],
])('the gap %s becomes %s cm', (gap, cm) => expect(clampGapCm(gap)).toBe(cm))

test.each([
  ['QN65LS03BAFXZA', 65],
  ['qe43ls03', 43],
  ['QE60LS03', 65],
  ['The 43LS03', 65],
  [null, 65],
])('the screen of the model %s has %s inches', (modelName, inches) =>
  expect(guessSizeInches({ modelName })).toBe(inches),
)

const small = { sizeInches: 43 }
const portrait = { orientation: 'portrait' } as const
test.each<[WallLayout, Partial<WallPanel>[], [number, number][]]>([
  ['row', [{}, {}], [[0, 0], [148.9, 0]]], // prettier-ignore
  ['row', [{}, small], [[0, 0], [148.9, 13.7]]], // prettier-ignore
  ['column', [portrait, {}], [[31.5, 0], [0, 148.9]]], // prettier-ignore
  ['grid', [{}, {}, {}], [[0, 0], [148.9, 0], [0, 85.9]]], // prettier-ignore
  ['grid', [], []],
])('arranges a %s of the TVs %j', (layout, tvs, expected) => {
  // The TVs start far from the corner, yet the results begin at 0. The gap of 2 counts as the
  // minimum of 5: 143.9 + 5 = 148.9.
  const panels = tvs.map((tv, index) => hang(`tv-${index}`, -70, 400, tv))
  expect(arrangePanels(panels, layout, 2).map(({ x, y }) => [x, y])).toEqual(expected)
})

test('a wall with uneven rows is read and re-spaced row by row, and its top left corner stays in place', () => {
  const wall = [hang('right', 200, 30), hang('below', 10, 140, small), hang('left', 0, 0)]
  // The middle of 'right' is at 70.5, within the 80.9 cm of 'left', so they share a row that then
  // reaches down to 110.9. The middle of 'below' is at 166.8 and opens a new row.
  expect(panelsInWallOrder(wall).map(({ tvKey }) => tvKey)).toEqual(['left', 'right', 'below'])
  // The upper row becomes 153.9 + 143.9 = 297.8 cm wide. The 95.2 cm of 'below' are centred under
  // it, at 101.3, and one gap below its lowest edge: 110.9 + 10 = 120.9.
  expect(places(respacePanels(wall, 10))).toEqual([
    ['right', 153.9, 30],
    ['below', 101.3, 120.9],
    ['left', 0, 0],
  ])
})

test.each([
  ['bezel to bezel', 148.86, 0, false],
  ['a hair closer', 148.75, 0, true],
  ['apart only across the corner', 145.9, 90.94, false],
  ['on top of each other', 20, 20, true],
])('the check for overlapping bezels, with two TVs %s', (_, x, y, areTooClose) =>
  expect(panelsTooClose([hang('a', 0, 0), hang('b', x, y)])).toBe(areTooClose),
)

test.each([
  ['beside its neighbour, tops in line', [146, 3], [148.9, 0]],
  ['only down, with nothing near across', [120, 3], [120, 0]],
  ['exactly below, without a negative zero', [-0.02, 84], [0, 85.9]],
  ['nowhere', [400.04, 300], [400, 300]],
])('a TV snaps %s', (_, [x, y], snapped) => {
  expect(places([snapPanel(hang('b', x!, y!), [hang('a', 0, 0)], 5)])).toEqual([['b', ...snapped]])
})

const pair = [hang('a', 0, 0), hang('b', 148.9, 0)]
const boxes = (framing?: object) =>
  splitImageAcrossWall(pair, 3840, 2160, framing).map(({ left, top, width, height }) => [
    left,
    top,
    width,
    height,
  ])

test('a picture across a wall leaves out the part behind the gap', () => {
  expect(boxes()).toEqual([
    [0, 549, 1887, 1062],
    [1953, 549, 1887, 1062],
  ])
  expect(boxes({ zoom: 2, cx: 0, cy: 0 })).toEqual([
    [0, 0, 944, 531],
    [976, 0, 944, 531],
  ])
  expect(boxes({ zoom: 'x', cx: NaN })).toEqual(boxes())
})

test('a picture that is dragged past its edge stops at the edge', () => {
  const framing = clampFraming(pair, 3840, 2160, { zoom: 2, cx: 0, cy: 0 })
  // At zoom 2 the visible part is half as wide as the picture, so its centre can't come closer to
  // the left edge than 0.25.
  expect(framing).toEqual({ zoom: 2, cx: 0.25, cy: expect.closeTo(0.1229, 4) as number })
})
