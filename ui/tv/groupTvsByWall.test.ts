import { expect, test } from 'vitest'
import type { Wall } from '../../shared/bridge/settings'
import type { WindowTv } from '../window/savedTvs'
import { groupTvsByWall } from './groupTvsByWall'

const tvs: WindowTv[] = ['a', 'b', 'c', 'd'].map((key) => ({ ip: `ip ${key}`, deviceKey: key }))
const wall = (...panels: [key: string, x: number, y?: number][]): Wall => ({
  id: 'w',
  name: 'Wall',
  gapCm: 5,
  bezel: 'gray',
  panels: panels.map(([tvKey, x, y = 0]) => ({ tvKey, x, y, sizeInches: 65, orientation: 'landscape' })),
})
const keys = (list: WindowTv[]) => list.map(({ deviceKey }) => deviceKey).join('')

test('the primary TV comes first, and the TVs of a wall are listed in the order in which they hang', () => {
  const { loose, walls } = groupTvsByWall(tvs, [wall(['c', 150, 4], ['a', 0], ['gone', 300])], 'd')
  expect([keys(loose), keys(walls[0]!.tvs)]).toEqual(['db', 'ac'])
})

test('a wall with two rows of TVs is listed row by row', () => {
  const hung = wall(['a', 150, 90], ['b', 0, 95], ['c', 150, -3], ['d', 0])
  expect(keys(groupTvsByWall(tvs, [hung], null).walls[0]!.tvs)).toBe('dcba')
})

test('a TV without a wall is listed even if a TV of a wall had its address before', () => {
  const moved = { ip: 'ip a', deviceKey: 'b' }
  expect(keys(groupTvsByWall([tvs[0]!, moved], [wall(['a', 0])], null).loose)).toBe('b')
})
