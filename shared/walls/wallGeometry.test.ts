/*
 * Tests the arithmetic of a wall of TVs: presets, spacing, resizing, dragging, and the cut of a
 * picture across the screens. Besides fixed numbers, the tests use round trips: a wall goes
 * through several gaps, sizes or orientations and must come back to where it began, within a few
 * millimetres because positions are rounded at every step. Each result is the wall that the next
 * step starts from, and `respacePanels` also needs the gap that this wall has had until then.
 * Presets from `arrangePanels` serve as the expected result for exchanged TVs and for a changed
 * gap.
 */
import { expect, test } from 'vitest'
import type { WallPanel } from '../bridge/settings'
import { movePanel } from './movePanel'
import { resizePanel } from './resizePanel'
import { respacePanels } from './respacePanels'
import {
  arrangePanels,
  clampFraming,
  clampGapCm,
  guessSizeInches,
  panelRect,
  panelsInReadingOrder,
  arePanelsTooClose,
  splitImageAcrossWall,
  wallRegionOnImage,
  type WallLayout,
} from './wallGeometry'
import { snapPanel } from './snapPanel'

/**
 * A 65-inch screen is 143.9 cm by 80.9 cm, so at a gap of 5 cm the next TV starts at 148.9 across
 * or 85.9 down.
 */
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
  const panels = tvs.map((tv, index) => hang(`tv-${index}`, -70, 400, tv))
  // Smaller TVs are centred in their row or column: a 43-inch screen is 53.5 cm high beside one of
  // 80.9 cm, which leaves 13.7 cm above it.
  expect(arrangePanels(panels, layout, 2).map(({ x, y }) => [x, y])).toEqual(expected)
})

test('a wall with uneven rows is read row by row, and re-spaced around its top left corner', () => {
  const wall = [hang('right', 200, 30), hang('below', 10, 140, small), hang('left', 0, 0)]
  expect(panelsInReadingOrder(wall).map(({ tvKey }) => tvKey)).toEqual(['left', 'right', 'below'])
  // 'below' isn't aligned with the TVs above it, so it keeps its offset of 10 cm from their left
  // edge. 'right' moves from 200 to 143.9 + 10 only because the gap changes. With the gap still at
  // 5, it would keep its larger distance.
  expect(places(respacePanels({ panels: wall, gapCm: 5 }, 10))).toEqual([
    ['right', 153.9, 30],
    ['below', 10, 120.9],
    ['left', 0, 0],
  ])
})

/**
 * Unusual arrangements of TVs on a wall. Each TV has its position at a gap of 5 cm, and the position that it must get
 * when the gap is changed to 25 cm.
 */
const odd: [string, [Partial<WallPanel>, [number, number], [number, number]][]][] = [
  ['two small TVs beside a large one', [
    [{}, [0, 0], [0, 0]],
    [{ sizeInches: 32 }, [148.9, 0], [168.9, 0]],
    [{ sizeInches: 32 }, [148.9, 44.8], [168.9, 64.8]],
  ]],
  ['stairs', [
    [{ sizeInches: 43 }, [0, 0], [0, 0]],
    [{ sizeInches: 43 }, [100.2, 25], [120.2, 25]],
  ]],
  ['a TV centred below two others', [
    [{ sizeInches: 55 }, [0, 0], [0, 0]],
    [{ sizeInches: 55 }, [126.8, 0], [146.8, 0]],
    [{}, [52.3, 73.5], [62.3, 93.5]],
  ]],
  ['four TVs around a hole', [
    [{}, [0, 0], [0, 0]],
    [portrait, [148.9, 0], [168.9, 0]],
    [{}, [85.9, 148.9], [105.9, 168.9]],
    [portrait, [0, 85.9], [0, 105.9]],
  ]],
  ['nine TVs in columns of different sizes', [
    [{}, [0, 0], [0, 0]],
    [{}, [0, 85.9], [0, 105.9]],
    [{}, [0, 171.9], [0, 211.9]],
    [{ sizeInches: 43 }, [148.9, 0], [168.9, 0]],
    [{ sizeInches: 43 }, [148.9, 58.5], [168.9, 78.5]],
    [{ sizeInches: 43 }, [148.9, 117.1], [168.9, 157.1]],
    [portrait, [249.1, 0], [289.1, 0]],
    [portrait, [249.1, 148.9], [289.1, 168.9]],
    [{ sizeInches: 32 }, [249.1, 297.8], [289.1, 337.8]],
  ]],
] // prettier-ignore

test.each(odd)('%s keep their arrangement through all gaps, and never overlap', (_, tvs) => {
  // A TV moves by 20 cm for each gap before it, so the third one in a column goes from 171.9 to
  // 211.9. The TV centred below two others moves by half a gap, from 52.3 to 62.3, because it
  // follows the middle of the pair.
  const hung = tvs.map(([tv, [x, y]], index) => hang(`${index}`, x, y, tv))
  // The largest shift of any TV on either axis, so that a single misplaced TV is enough to fail.
  const distance = (one: WallPanel[], other: WallPanel[]) =>
    Math.max(...one.flatMap(({ x, y }, index) => [x - other[index]!.x, y - other[index]!.y].map(Math.abs)))
  const wide = hung.map((panel, index) => ({ ...panel, x: tvs[index]![2][0], y: tvs[index]![2][1] }))
  expect(distance(respacePanels({ panels: hung, gapCm: 5 }, 25), wide)).toBeLessThan(0.15)

  let wall = hung
  let gapCm = 5
  // The last gap is the first one again, so the wall must end where it started. `gapCm` has to
  // follow along, because `respacePanels` uses the former gap to group the TVs into columns and
  // rows.
  for (const gap of [6, 12.5, 40, 7, 25, 5]) {
    wall = respacePanels({ panels: wall, gapCm }, gap)
    gapCm = gap
  }
  expect(distance(wall, hung)).toBeLessThan(0.3)
  for (const index of hung.keys()) {
    // The TV's own size comes last, so that the next TV is resized on a wall that has its original
    // sizes again.
    for (const sizeInches of [50, 75, hung[index]!.sizeInches]) {
      wall = resizePanel(wall, `${index}`, { sizeInches })
      expect(arePanelsTooClose(wall)).toBe(false)
      for (const { left, top, width, height, tvKey } of splitImageAcrossWall(wall, 9000, 6000)) {
        // Each TV shows exactly the part of the picture that lies behind its screen.
        const { bounds, scale, ...region } = wallRegionOnImage(wall, 9000, 6000)
        const { x, y, ...size } = panelRect(wall.find((panel) => panel.tvKey === tvKey)!)
        // Turns pixels back into centimetres from the corner of `bounds`, so that they can be
        // compared with the place of the screen. Boxes are cut at whole pixels, which the
        // tolerance of 0.1 cm allows for.
        const cut = [(left - region.left) / scale, (top - region.top) / scale, width / scale, height / scale]
        const behind = [x - bounds.x, y - bounds.y, size.width, size.height]
        expect(Math.max(...cut.map((cm, at) => Math.abs(cm - behind[at]!)))).toBeLessThan(0.1)
      }
    }
  }
})

test('a TV beside the upper one of two others returns to its place after a wider gap', () => {
  const panels = [
    hang('upper', 0, 0),
    hang('lower', -11.1, 85.9, { sizeInches: 75 }),
    hang('beside', 148.9, 0),
  ]
  // At 20 cm, 'beside' moves to 163.9, past the right edge of 'lower' at 154.9, so the two no
  // longer overlap across. The 9 cm between them are less than the gap, so 'beside' still belongs
  // to the same band. As a band of its own, it would return to 154.9 + 5 = 159.9 instead of 148.9.
  const wider = respacePanels({ panels, gapCm: 5 }, 20)
  expect(places(respacePanels({ panels: wider, gapCm: 20 }, 5))).toEqual(places(panels))
})

/** The places of the TVs, as [column, row]. Neighbouring columns and rows are one TV and one gap apart. */
const arrangements: Record<string, [number, number][]> = {
  'a row': [[0, 0], [1, 0], [2, 0]],
  'a column': [[0, 0], [0, 1], [0, 2]],
  'a grid': [[0, 0], [1, 0], [0, 1], [1, 1]],
  'a wide grid': [[0, 0], [1, 0], [2, 0], [0, 1], [1, 1], [2, 1]],
  'a corner': [[0, 0], [1, 0], [0, 1]],
  'one below two': [[0, 0], [1, 0], [0.5, 1]],
} // prettier-ignore

test.each(
  Object.entries(arrangements).flatMap(([name, cells]) => [5, 20, 60].map((gap) => ({ name, gap, cells }))),
)(
  '$name of TVs $gap cm apart returns to its arrangement after up to three TVs were turned',
  ({ gap, cells }) => {
    const { width, height } = panelRect(hang('', 0, 0, { sizeInches: 55 }))
    const hung = cells.map(([column, row], index) =>
      hang(`${index}`, column * (width + gap), row * (height + gap), { sizeInches: 55 }),
    )
    for (const first of hung.keys()) {
      for (const count of [1, 2, 3]) {
        // The keys wrap around at the end of the wall: of three TVs, a start at 2 with a count of
        // 2 turns '2' and then '0'.
        const turned = Array.from({ length: count }, (_, more) => `${(first + more) % hung.length}`)
        let wall = hung
        for (const orientation of ['portrait', 'landscape'] as const) {
          // Each turn also moves the neighbours, so the turns are undone from the last to the
          // first.
          for (const tvKey of orientation === 'portrait' ? turned : turned.toReversed()) {
            wall = resizePanel(wall, tvKey, { orientation })
            expect(arePanelsTooClose(wall)).toBe(false)
          }
        }
        for (const [index, { x, y }] of wall.entries()) {
          expect(Math.abs(x - hung[index]!.x)).toBeLessThan(0.3)
          expect(Math.abs(y - hung[index]!.y)).toBeLessThan(0.3)
        }
      }
    }
  },
)

test('the neighbours of a turned TV keep their distance to it', () => {
  const panels = [hang('left', 0, 0), hang('middle', 148.9, 0), hang('right', 400, 0)]
  const changed = resizePanel(panels, 'middle', portrait).map(panelRect)
  // The turned TV keeps its middle and becomes 63 cm narrower, so both neighbours move inwards by
  // 31.5 cm. The distances stay 5 and 400 - 292.8 = 107.2.
  const distances = changed.slice(1).map(({ x }, index) => x - changed[index]!.x - changed[index]!.width)
  expect(distances.map(Math.round)).toEqual([5, 107])
})

test.each<[string, WallLayout, Partial<WallPanel>[], [number, number], string[]]>([
  ['in a row', 'row', [{}, {}], [130, 8], ['1', '0']],
  ['in a row, with a TV between them', 'row', [{}, {}, {}], [290, 0], ['2', '1', '0']],
  ['of different sizes in a row', 'row', [{}, portrait, small], [120, -20], ['1', '0', '2']],
  ['of different sizes around another one', 'row', [portrait, {}, small], [250, 20], ['2', '1', '0']],
  ['in a column', 'column', [{}, small], [10, 70], ['1', '0']],
  ['in a grid', 'grid', [{}, {}, {}, {}], [150, 80], ['3', '1', '2', '0']],
])('two TVs %s exchange their places if one is dropped onto the other', (_, layout, tvs, [x, y], order) => {
  const panels = arrangePanels(
    tvs.map((tv, index) => hang(`${index}`, 0, 0, tv)),
    layout,
    5,
  )
  const [first] = panels as [WallPanel]
  // `x` and `y` are offsets from the first TV's place. For the landscape TV dropped onto the
  // portrait one, the portrait TV goes to 0 and the landscape TV to 148.9 + 80.9 - 143.9 = 85.9,
  // again one gap apart.
  const exchanged = movePanel(panels, { ...first, x: first.x + x, y: first.y + y })
  const wanted = arrangePanels(
    order.map((index) => panels[Number(index)]!),
    layout,
    5,
  )
  for (const { tvKey, ...place } of exchanged) {
    // Keys stay with their TVs while `order` changes their sequence, so places are looked up by
    // key and not by index.
    const { x, y } = wanted.find((panel) => panel.tvKey === tvKey)!
    // With 0 digits, `closeTo` accepts a difference of less than half a centimetre.
    expect(place).toMatchObject({ x: expect.closeTo(x, 0) as number, y: expect.closeTo(y, 0) as number })
  }
})

test.each([
  ['between two others', 195, 10, ['b', 'a', 'c']],
  ['half on its neighbour', 65, 15, ['a', 'b', 'c']],
])('a TV of a row that is dropped %s stays in the row', (_, x, y, order) => {
  const tvs = ['a', 'b', 'c'].map((tvKey) => hang(tvKey, 0, 0, { sizeInches: 55 }))
  const row = arrangePanels(tvs, 'row', 5)
  // The TVs exchange places only if their middles are less than 0.375 of a screen apart, here 45.7
  // cm across. Dropped at 195, the middle of 'a' is 68 cm from that of 'b' and 58 cm from that of
  // 'c', so it goes between them. At 65 it is 62 cm from 'b' and stays on the left. Spacing then
  // removes the overlap across, and 'a' keeps the height at which it was dropped.
  const respaced = respacePanels({ panels: movePanel(row, { tvKey: 'a', x, y }), gapCm: 5 })
  expect(respaced.toSorted((one, other) => one.x - other.x).map(({ tvKey }) => tvKey)).toEqual(order)
  expect(respaced.map(({ y }) => y)).toEqual([y, 0, 0])
})

test.each<WallLayout>(['row', 'column', 'grid'])(
  'another gap gives the same %s as the preset with that gap',
  (layout) => {
    const tvs = [{}, small, {}, {}, portrait, small, small, {}].map((tv, index) => hang(`${index}`, 0, 0, tv))
    const respaced = respacePanels({ panels: arrangePanels(tvs, layout, 5), gapCm: 5 }, 25)
    for (const [index, { x, y }] of arrangePanels(tvs, layout, 25).entries()) {
      expect(Math.max(Math.abs(respaced[index]!.x - x), Math.abs(respaced[index]!.y - y))).toBeLessThan(0.25)
    }
  },
)

// Enough distance on one axis is enough: the TVs across the corner are 2 cm apart sideways, but 10
// cm down. 148.86 leaves 4.96 cm, which still passes for the minimum of 5, and 148.75 leaves only
// 4.85.
test.each([
  ['bezel to bezel', 148.86, 0, false],
  ['a hair closer', 148.75, 0, true],
  ['apart only across the corner', 145.9, 90.94, false],
  ['on top of each other', 20, 20, true],
])('the check for overlapping bezels, with two TVs %s', (_, x, y, areTooClose) =>
  expect(arePanelsTooClose([hang('a', 0, 0), hang('b', x, y)])).toBe(areTooClose),
)

test.each([
  ['beside its neighbour, tops in line', [146, 3], [148.9, 0]],
  ['only down, with nothing near across', [120, 3], [120, 0]],
  ['exactly below, without a negative zero', [-0.02, 84], [0, 85.9]],
  ['nowhere', [400.04, 300], [400, 300]],
])('a TV snaps %s', (_, [x, y], snapped) => {
  // Each axis snaps by itself, to a place at most 6 cm away. From 146, the place one gap to the
  // right is 2.9 cm away. From 120 nothing is in reach, so only the height changes. `toEqual` also
  // tells 0 from -0.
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
  // The wall is 292.8 cm wide, which makes 13.1 pixels per centimetre. The gap of 5 cm hides the
  // 66 pixels from 1887 to 1953.
  expect(boxes()).toEqual([
    [0, 549, 1887, 1062],
    [1953, 549, 1887, 1062],
  ])
  expect(boxes({ zoom: 2, cx: 0, cy: 0 })).toEqual([
    [0, 0, 944, 531],
    [976, 0, 944, 531],
  ])
  // Values that aren't usable numbers count as if no framing had been given.
  expect(boxes({ zoom: 'x', cx: NaN })).toEqual(boxes())
})

test('a picture that is dragged past its edge stops at the edge', () => {
  const framing = clampFraming(pair, 3840, 2160, { zoom: 2, cx: 0, cy: 0 })
  // The visible part is 531 of 2160 pixels high, and half of that share is 0.1229, the smallest
  // `cy` that stays within the picture.
  expect(framing).toEqual({ zoom: 2, cx: 0.25, cy: expect.closeTo(0.1229, 4) as number })
})
