import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished } from 'vitest'
import type { SceneOrRecentSend, WallSendRequest, WallSendResult } from '../shared/bridge/scenesAndWalls'
import type { SavedTv, WallPanel } from '../shared/bridge/settings'
import { startHome } from '../simulators/home'
import type { TvOptions } from '../simulators/tv/simulatedTv'
import { createTestHostWithTvs } from './bridge/testHostWindow'
import { testFolder } from './storage/testFolder'
import { eventually } from '../script/eventually'

export const panels: WallPanel[] = [
  { tvKey: 'left', x: 0, y: 0, sizeInches: 55, orientation: 'landscape' },
  { tvKey: 'middle', x: 127, y: -20, sizeInches: 43, orientation: 'portrait' },
  { tvKey: 'right', x: 185, y: 0, sizeInches: 55, orientation: 'landscape' },
]

/** Creates a host and its window, saves a wall with three simulated TVs, and connects them. */
export async function createHostWithThreeTvWall(...tvOptions: TvOptions[]) {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 2 }
  const home = await startHome({ tvs: panels.map((_, index) => ({ ...usual, ...tvOptions[index] })) })
  const window = createTestHostWithTvs(home.lan, { limits: { answer: 3000, artList: 3000 } })
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  const saved = panels.map(({ tvKey, orientation }, index) => {
    const { ip } = home.tvs[index]!
    return { ip, deviceKey: tvKey, name: tvKey, orientation } as SavedTv
  })
  await window.host.settings.replaceWalls([{ id: 'wall', name: 'Wall', gapCm: 5, bezel: 'gray', panels }])
  await window.saveTvs(...saved)
  return {
    ...window,
    async reconnect() {
      const states = () => window.host.pool.status().map(({ state }) => state)
      await eventually(() => expect(states()).toContain('disconnected'))
      await window.ask('walls.retryOffline')
      await window.connectSavedTvs()
    },
    /** Switches a TV off with its remote control. Orvella can still wake it. */
    async switchOff(index: number) {
      const tv = home.tvs[index]!
      const { tvKey: deviceKey } = panels[index]!
      await eventually(() =>
        expect(window.host.tvServices.waker.getMac({ deviceKey, ip: tv.ip })).toBe(tv.mac),
      )
      tv.setPower('standby')
      tv.servers.cutAllConnections()
      await eventually(() => expect(window.host.pool.stateOf(deviceKey)).not.toBe('authorized'))
    },
    tvs: home.tvs,
    send: (request: WallSendRequest) =>
      window.ask('walls.send', { wallId: 'wall', panels, ...request }) as Promise<WallSendResult[]>,
    listScenesAndSends: () => window.ask('walls.listSetups', 'wall') as Promise<SceneOrRecentSend[]>,
  }
}

/**
 * Returns the path of a picture that gets redder to the right and greener to the bottom, so that a pixel's colour tells
 * its place in the picture.
 */
export async function createGradientPicture(width = 1600, height = 900): Promise<string> {
  const pixels = Buffer.alloc(width * height * 3, 40)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      pixels[(y * width + x) * 3] = (x / width) * 255
      pixels[(y * width + x) * 3 + 1] = (y / height) * 255
    }
  const path = join(testFolder(), 'gradient.png')
  await sharp(pixels, { raw: { width, height, channels: 3 } }).toFile(path)
  return path
}
