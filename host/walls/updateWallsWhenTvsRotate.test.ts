import { expect, test, vi } from 'vitest'
import { eventually } from '../../script/eventually'
import type { SavedTv, Wall } from '../../shared/bridge/settings'
import { panelRect } from '../../shared/walls/wallGeometry'
import { startTestAccountServer } from '../testAccounts'
import { createTestHost } from '../testHost'
import { updateWallsWhenTvsRotate } from './updateWallsWhenTvsRotate'

test('a TV that turns on its mount also turns in the plan of its wall, and its neighbour only moves if there is no room', async () => {
  const { settings, account } = createTestHost()
  const tv = (deviceKey: string, orientation: SavedTv['orientation']) => ({
    ip: deviceKey,
    deviceKey,
    orientation,
  })
  const turnLeftTv = (orientation: SavedTv['orientation']) =>
    settings.updateTvPreferences({ selectedTVs: [tv('left', orientation), tv('right', null)] })
  const panel = { sizeInches: 55, orientation: 'landscape', y: 0 } as const
  const panels = [
    { ...panel, tvKey: 'left', x: 0 },
    { ...panel, tvKey: 'right', x: 126.8 },
  ]
  await turnLeftTv('landscape')
  await settings.replaceWalls([{ id: 'hall', name: 'Hall', gapCm: 5, bezel: 'gray', panels } satisfies Wall])
  const wallSync = { onChanged: vi.fn(), pushWallChanges: vi.fn(), reconcile: async () => null }
  updateWallsWhenTvsRotate({ settings, account, wallSync })
  const current = () => settings.current().walls[0]!.panels

  await turnLeftTv('portrait')
  await vi.waitFor(() => expect(wallSync.pushWallChanges).toHaveBeenCalledOnce())
  expect(current().map(({ orientation }) => orientation)).toEqual(['portrait', 'landscape'])
  expect(current()[1]).toEqual(panels[1])

  await settings.replaceWalls([
    { ...settings.current().walls[0]!, panels: [current()[0]!, { ...panels[1]!, x: 100 }] },
  ])
  await turnLeftTv('landscape')
  await vi.waitFor(() => expect(wallSync.pushWallChanges).toHaveBeenCalledTimes(2))
  const [left, right] = current().map(panelRect)
  expect(right!.x - left!.x - left!.width).toBeCloseTo(5, 0)
})

test('a computer that was off while a TV was turned keeps what another computer has changed on the wall since', async () => {
  const { anna, computer, report } = await startTestAccountServer()
  const panel = { tvKey: 'left', sizeInches: 55, orientation: 'landscape', x: 0, y: 0 } as const
  const wall: Wall = { id: 'hall', name: 'Hall', gapCm: 5, bezel: 'gray', panels: [panel] }
  const there = computer()
  await there.changeTvs([{ ip: '192.168.77.21', deviceKey: 'left', orientation: 'landscape' }])
  await there.settings.replaceWalls([wall])
  await report(there)
  const neighbour = { ...panel, tvKey: 'right', x: 200 }
  anna.walls = [{ ...wall, name: 'Gallery', panels: [panel, neighbour] }]

  updateWallsWhenTvsRotate({ ...there, wallSync: there.walls })
  await there.changeTvs([{ ip: '192.168.77.21', deviceKey: 'left', orientation: 'portrait' }])
  await eventually(() => expect(anna.walls[0]).toHaveProperty('panels.0.orientation', 'portrait'))
  const expected = [{ name: 'Gallery', panels: [{ orientation: 'portrait' }, neighbour] }]
  expect([anna.walls, there.settings.current().walls]).toMatchObject([expected, expected])
})

test('a new computer corrects a TV that is upright, but keeps one that the user has set to portrait on another computer', async () => {
  const { anna, computer, report } = await startTestAccountServer()
  const panel = { tvKey: 'chosen', sizeInches: 55, orientation: 'portrait', x: 0, y: 0 } as const
  const panels = [panel, { ...panel, tvKey: 'guessed', orientation: 'landscape', x: 200 }] as const
  anna.walls = [{ id: 'hall', name: 'Hall', gapCm: 5, bezel: 'gray', panels }]
  const tvs = panels.map(({ tvKey }, index) => ({ ip: `192.168.77.2${index}`, deviceKey: tvKey }))
  anna.tvList = { tvs, primaryDeviceKey: null, autoReconnectEnabled: false }
  const there = computer()
  updateWallsWhenTvsRotate({ ...there, wallSync: there.walls })
  await report(there)

  const [chosen, guessed] = tvs
  await there.changeTvs([
    { ...chosen, orientation: 'landscape' },
    { ...guessed, orientation: 'portrait' },
  ])
  await eventually(() => expect(anna.walls[0]).toHaveProperty('panels.1.orientation', 'portrait'))
  expect(anna.walls[0]).toHaveProperty('panels.0.orientation', 'portrait')
})
