import { expect, test, vi } from 'vitest'
import type { SavedTv, Wall } from '../../shared/bridge/settings'
import { panelRect } from '../../shared/walls/wallGeometry'
import { createTestHost } from '../testHost'
import { updateWallsWhenTvsRotate } from './updateWallsWhenTvsRotate'

test('a TV that turns on its mount also turns in the plan of its wall, and its neighbour only moves if there is no room', async () => {
  const { settings } = createTestHost()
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
  const wallSync = { onChanged: vi.fn(), pushWallChanges: vi.fn() }
  updateWallsWhenTvsRotate({ settings, wallSync })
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
