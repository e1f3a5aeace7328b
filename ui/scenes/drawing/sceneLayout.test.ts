import { expect, test } from 'vitest'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import { groupSceneScreens, type SceneTv } from './sceneBlocks'
import { gapToNeighbour, layoutSceneScreens, layoutWallScreens, type LayoutOptions } from './sceneLayout'
import { sceneLook } from '../sceneLook'

/** Creates TVs: "LP" gives a landscape one with the key "0" and a portrait one with the key "1". */
const tvs = (kinds: string): SceneTv[] =>
  [...kinds].map((kind, index) => ({
    tvKey: index.toString(36),
    orientation: kind === 'P' ? 'portrait' : 'landscape',
  }))

/** The keys of the TVs in each row, from top to bottom. The TVs of a row have the same lower edge. */
function rowsOf(kinds: string, box: [number, number], options: LayoutOptions = { labelPx: 0, marginPx: 14 }) {
  const { rects } = layoutSceneScreens(tvs(kinds), { width: box[0], height: box[1] }, options)!
  const rows = new Map<number, string[]>()
  for (const [tvKey, { top, height }] of [...rects].sort(([, one], [, other]) => one.left - other.left)) {
    const baseline = Math.round(top + height)
    rows.set(baseline, [...(rows.get(baseline) ?? []), tvKey])
  }
  return [...rows].sort(([one], [other]) => one - other).map(([, row]) => row.join(''))
}

test.each<[string, [number, number], string[]]>([
  ['LLL', [300, 170], ['0', '12']],
  ['LP', [300, 170], ['10']],
  ['LP', [170, 300], ['1', '0']],
  ['LPL', [300, 170], ['1', '02']],
])('the TVs %s in a box of %j are arranged in the rows %j', (kinds, box, rows) =>
  expect(rowsOf(kinds, box)).toEqual(rows),
)

test('many TVs are arranged in rows of equal length', () => {
  expect(rowsOf('L'.repeat(13), [800, 600], {}).map((row) => row.length)).toEqual([4, 4, 4, 1])
})

const panel = (tvKey: string, x: number): WallPanel => ({
  tvKey,
  x,
  y: 10,
  sizeInches: 65,
  orientation: 'landscape',
})
const wall = (id: string, ...panels: WallPanel[]): Wall => ({ id, name: id, gapCm: 5, bezel: 'gray', panels })
const pair = wall('pair', panel('1', 148.9), panel('0', 0))

test('a wall whose TVs are all in the scene keeps its arrangement, and each TV is drawn once', () => {
  const keys = (walls: Wall[], kinds = 'LLL') => groupSceneScreens(tvs(kinds), walls).map(({ key }) => key)
  expect(keys([pair, wall('later', panel('1', 0), panel('2', 200))])).toEqual(['wall:pair', '2'])
  expect(keys([pair], 'L')).toEqual(['0'])
  expect(keys([wall('single', panel('0', 0))])).toEqual(['0', '1', '2'])

  const { rects, walls, bezel } = layoutSceneScreens(
    tvs('LLL'),
    { width: 900, height: 600 },
    { walls: [pair] },
  )!
  const [left, right] = [rects.get('0')!, rects.get('1')!]
  expect(right.left - left.left - left.width).toBeCloseTo(2 * bezel, 0)
  expect(gapToNeighbour(right, rects.values())).toBeCloseTo(2 * bezel, 0)
  expect(gapToNeighbour(rects.get('2')!, rects.values())).toBe(Infinity)
  expect(walls.get('pair')).toMatchObject({ left: left.left, top: left.top })
})

test('a single wall fills the available space', () => {
  const { rects } = layoutWallScreens(pair.panels, { width: 400, height: 300 }, { marginPx: 0 })!
  expect(rects.get('0')!.left + rects.get('1')!.left + rects.get('1')!.width).toBeCloseTo(400)
  expect(layoutWallScreens(pair.panels, { width: 20, height: 20 })!.rects.get('0')!.width).toBe(0)
  expect(layoutSceneScreens(tvs('L'), { width: 0, height: 100 })).toBeNull()
})

test.each([
  [{ name: 'Sunday', emoji: null, color: null }, '☀️', '#FFD93D'],
  [{ name: 'Winter Evening', emoji: '🐧', color: null }, '🐧', '#5E9FFF'],
  [{ name: 'Den', emoji: null, color: '#123' }, '🖼️', '#123'],
])('the scene %j gets the emoji %s and the colour %s', (scene, emoji, color) =>
  expect(sceneLook(scene)).toEqual({ emoji, color }),
)
