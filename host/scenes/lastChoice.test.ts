import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import type { Scene, SceneSaveItem, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'
import { createHostWithThreeTvWall, panels } from '../testWall'

const allTvs = panels.map(({ tvKey }) => tvKey)

async function photo(colour: string): Promise<string> {
  const localPath = join(testFolder(), `${colour}.png`)
  const create = { width: 1600, height: 900, channels: 3, background: colour } as const
  await sharp({ create }).png().toFile(localPath)
  return localPath
}

/** A wall of three TVs, and functions that save scenes and begin to show them. */
async function open(...tvs: TvOptions[]) {
  const wall = await createHostWithThreeTvWall(...tvs)
  const { ask, host, heard } = wall
  const save = (items: Partial<SceneSaveItem>[], id?: string) =>
    ask('scenes.save', { id, name: 'Evening', items }) as Promise<Scene>
  return {
    ...wall,
    save,
    /** Saves a scene with a new photo, which has to be sent to its TVs when the scene is shown. */
    async saveNew(colour: string, tvKeys: string[] = allTvs, id?: string) {
      const source = { kind: 'local', localPath: await photo(colour), recipe: null, title: colour } as const
      return save(tvKeys.map((tvKey) => ({ tvKey, source })), id) // prettier-ignore
    },
    show: ({ id }: Scene) => ask('scenes.show', id) as Promise<SceneShowResult[]>,
    untilSending: (event: 'scenes.onShowProgress' | 'walls.onSendProgress') =>
      eventually(() =>
        expect(heard(event).some(({ status }) => /uploading|sending/.test(`${status}`))).toBe(true),
      ),
    itemsOf: ({ id }: Scene) => host.scenes.get(id)!.items,
  }
}

test('of four scenes in a row, all TVs end with the last one, also a TV that was asleep', async () => {
  const { save, saveNew, show, switchOff, tvs, itemsOf } = await open(
    { confirmAfterMs: 300 },
    { wakesAfterMs: 300 },
  )
  const owned = (contentId: string) => save(allTvs.map((tvKey) => ({ tvKey, contentId })))
  const scenes = [
    await saveNew('red'),
    await owned('MY_F0001'),
    await saveNew('blue'),
    await owned('MY_F0002'),
  ]
  await switchOff(1)
  const shown = await Promise.all(scenes.map(show))
  expect(shown.at(-1)).toEqual(allTvs.map((tvKey) => ({ tvKey, success: true })))
  expect(tvs.map(({ gallery }) => gallery.current)).toEqual(itemsOf(scenes[3]!).map((item) => item.contentId))
})

test.each(['a scene', 'a single picture'])(
  'after a slow send to the wall, the TV on which somebody has shown %s meanwhile keeps it',
  async (what) => {
    const { save, show, ask, send, tvs, untilSending, host } = await open({ confirmAfterMs: 1000 })
    const scene = await save([{ tvKey: 'left', contentId: 'MY_F0002' }])
    const sending = send({ mode: 'same', imagePath: await photo('red') })
    await untilSending('walls.onSendProgress')
    if (what === 'a scene') await show(scene)
    else await ask('tvArt.selectImage', host.settings.current().tv.selectedTVs[0], 'MY_F0002')
    expect((await sending).every(({ success }) => success)).toBe(true)
    expect(tvs.map(({ gallery }) => gallery.current)).toEqual(['MY_F0002', 'MY_F0003', 'MY_F0003'])
  },
)

test('art that is chosen for a scene while it is being shown is what the scene shows next', async () => {
  const { saveNew, show, untilSending, itemsOf } = await open({ confirmAfterMs: 500 })
  const scene = await saveNew('red', ['left'])
  const showing = show(scene)
  await untilSending('scenes.onShowProgress')
  await saveNew('blue', ['left'], scene.id)
  await showing
  expect(itemsOf(scene)).toMatchObject([{ contentId: null, source: { title: 'blue' } }])
  expect(await show(scene)).toMatchObject([{ firstSend: true }])
  expect(itemsOf(scene)).toMatchObject([{ contentId: 'MY_F0004', source: { title: 'blue' } }])
})

test('an edit that began before a scene was shown keeps what the TVs have got since', async () => {
  const { saveNew, save, show, itemsOf } = await open()
  const scene = await saveNew('red')
  await show(scene)
  const shown = itemsOf(scene)
  await save(scene.items, scene.id)
  expect(itemsOf(scene)).toEqual(shown)
  expect(await show(scene)).toEqual(allTvs.map((tvKey) => ({ tvKey, success: true })))
})

test('a scene or a wall that is deleted while it is being shown leaves nothing behind', async () => {
  const { saveNew, show, ask, send, host, untilSending } = await open({ confirmAfterMs: 500 })
  host.account.setSession({ id: 'anna', email: null }, 'token')
  vi.spyOn(host.account, 'request').mockRejectedValue(new Error('Offline'))
  const scene = await saveNew('red')
  const showing = show(scene)
  await untilSending('scenes.onShowProgress')
  await ask('scenes.delete', scene.id)
  await showing
  expect(JSON.stringify(host.storage.view('accountOwedWalls'))).toContain(scene.id)

  const sending = send({ mode: 'same', imagePath: await photo('blue') })
  await untilSending('walls.onSendProgress')
  await ask('settings.replaceWalls', [])
  expect((await sending).every(({ success }) => success)).toBe(true)
  expect(host.recentSends.list('wall')).toEqual([])
})

test('a wall send wakes a TV that is off, and the other TVs don’t wait for it', async () => {
  const { send, switchOff, tvs } = await open({ wakesAfterMs: 2000 })
  await switchOff(0)
  const sending = send({ mode: 'same', imagePath: await photo('red') })
  await eventually(() =>
    expect(tvs.map(({ gallery }) => gallery.current).slice(1)).toEqual(['MY_F0003', 'MY_F0003']),
  )
  expect(tvs[0]!.gallery.current).not.toBe('MY_F0003')
  expect((await sending).every(({ success }) => success)).toBe(true)
  expect(tvs[0]!.gallery.current).toBe('MY_F0003')
})
