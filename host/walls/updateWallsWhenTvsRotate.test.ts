import { expect, test, vi } from 'vitest'
import type { SavedTv, Wall } from '../../shared/bridge/settings'
import { panelRect } from '../../shared/wallGeometry'
import { createTestHost } from '../testHost'
import { updateWallsWhenTvsRotate } from './updateWallsWhenTvsRotate'

test('a TV whose orientation changes is rotated on its wall, and its neighbour keeps its distance', async () => {
  const { settings } = createTestHost()
  const tv = (deviceKey: string, orientation: SavedTv['orientation']) => ({
    ip: deviceKey,
    deviceKey,
    orientation,
  })
  const panel = { sizeInches: 55, orientation: 'landscape', y: 0 } as const
  const panels = [
    { ...panel, tvKey: 'left', x: 0 },
    { ...panel, tvKey: 'right', x: 126.8 },
  ]
  await settings.updateTvPreferences({ selectedTVs: [tv('left', 'landscape'), tv('right', null)] })
  await settings.replaceWalls([{ id: 'hall', name: 'Hall', gapCm: 5, bezel: 'gray', panels } satisfies Wall])
  const wallSync = { onChanged: vi.fn(), pushWallChanges: vi.fn() }
  updateWallsWhenTvsRotate({ settings, wallSync })
  await settings.updateTvPreferences({ selectedTVs: [tv('left', 'portrait'), tv('right', null)] })
  await vi.waitFor(() => expect(wallSync.pushWallChanges).toHaveBeenCalledOnce())
  const [left, right] = settings.current().walls[0]!.panels
  expect([left!.orientation, right!.orientation]).toEqual(['portrait', 'landscape'])
  const screen = panelRect(left!)
  expect(right!.x - screen.x - screen.width).toBeCloseTo(5, 0)
})
