import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import type { Automation, AutomationAction } from '../../shared/bridge/automations'
import { eventually } from '../../script/eventually'
import { startHome } from '../../simulators/home'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../bridge/testHostWindow'
import { plainPicture, type Color } from '../images/testPictures'
import { testFolder } from '../storage/testFolder'
import { startScheduler } from './startScheduler'

export const ipOfTvAtIndex = (index: number) => `192.168.77.${21 + index}`

/**
 * Starts a host with automations and two or more TVs. The window shows the first one, which is also the primary TV.
 * Requests to the window fail, unless a test replaces `askWindow`.
 */
export async function startHostWithSavedTvs(tvs: TvOptions[] = [], options: TestWindowOptions = {}) {
  const home = await startHome({
    tvs: [{}, {}, ...tvs.slice(2)].map((_, i) => ({
      kind: 'frame-2022',
      person: 'allows',
      pieces: 2,
      ...tvs[i],
    })),
  })
  const window = createTestHostWithTvs(home.lan, options)
  const { host, ask } = window
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  const saved = home.tvs.map(({ name, behaviour: { hangs: orientation } }, i) => ({
    ip: ipOfTvAtIndex(i),
    name,
    deviceKey: `tv ${i}`,
    orientation,
  }))
  await window.saveTvs(...saved)
  host.windows.noteOpened()
  const askWindow = vi
    .spyOn(host.mainWindowRequests, 'ask')
    .mockRejectedValue(new Error("Orvella's window didn't answer in time."))
  await startScheduler(host)
  await ask('tvConnection.connect', { ip: ipOfTvAtIndex(0) })

  const create = (action: AutomationAction, more: Partial<Automation> = {}) =>
    ask('scheduler.create', {
      name: 'Good morning',
      targetType: 'specific-tv',
      targetDeviceKey: 'tv 1',
      action,
      ...more,
    }) as Promise<Automation>
  return {
    ...window,
    home,
    askWindow,
    create,
    run: ({ id }: Automation) => ask('scheduler.runNow', id),
    async loseTv(index: number) {
      home.tvs[index]!.servers.cutAllConnections()
      await eventually(() => expect(host.tvConnections.isConnected({ ip: ipOfTvAtIndex(index) })).toBe(false))
    },
  }
}

export async function createColoredPhotos(...colors: Color[]) {
  const folder = testFolder()
  return Promise.all(
    colors.map(async (color, i) => {
      const localPath = join(folder, `${i}.jpg`)
      await plainPicture(400, 300, color).jpeg().toFile(localPath)
      return { localPath, title: `Photo ${i}` }
    }),
  )
}
