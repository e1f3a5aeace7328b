import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { SceneItem } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import type { Fault } from '../../simulators/web/faults'
import { ben, startTestAccountServer, type Computer } from '../testAccounts'
import { settingsHandlers } from '../bridge/settings'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'
import { reportWallSceneChange } from '../scenes/reportWallSceneChange'

afterEach(() => void vi.restoreAllMocks())

const wall = (id: string, ...tvKeys: string[]): Wall => ({
  id,
  name: id,
  gapCm: 5,
  bezel: 'gray',
  panels: tvKeys.map((tvKey, index) => ({
    tvKey,
    x: index * 150,
    y: 0,
    sizeInches: 55,
    orientation: 'landscape',
  })),
})
const moved = (one: Wall, y: number): Wall => ({
  ...one,
  panels: one.panels.map((panel) => ({ ...panel, y })),
})

async function start() {
  const accounts = await startTestAccountServer()
  const { server } = accounts
  return {
    ...accounts,
    /** A computer, with functions that change its walls and scenes as its user would. */
    computer(options: Parameters<typeof accounts.computer>[0] = {}) {
      const here = accounts.computer(options)
      const pushes = { toAskingPage() {} }
      const host = { ...here, wallSync: here.walls, pushes } as never
      const replace = settingsHandlers(host)['settings.replaceWalls']!
      const picture = join(testFolder(), 'picture.jpg')
      writeFileSync(picture, 'picture')
      return {
        ...here,
        hang: (...walls: Wall[]) => replace({ page: null } as never, walls),
        /** Replaces the walls in the same way as a page. `seen` are the walls that the page knew before the change. */
        change: (seen: Wall[], walls: Wall[]) => replace({ page: null } as never, walls, seen),
        async save(
          name: string,
          wallId: string,
          pieces: Partial<SceneItem>[] = [{ tvKey: 'a', contentId: '1' }],
        ) {
          const before = here.scenes.scenesOfAllUsers().find((scene) => scene.name === name)
          const items = pieces.map((piece) => ({ tvKey: '', tvName: null, ...piece }))
          const scene = (await here.scenes.save({ id: before?.id, name, wallId, items }))!
          reportWallSceneChange(host, null, scene)
          return scene
        },
        async remove(name: string) {
          const scene = here.scenes.scenesOfAllUsers().find((one) => one.name === name)!
          await here.scenes.remove(scene.id)
          reportWallSceneChange(host, null, scene, 'removed')
        },
        /** Resolves when all requested syncs have ended. */
        idle: () => here.settled(),
      }
    },
    /** Delays the account's answer to the next request for walls until `go` is called. */
    holdWalls() {
      const asked = () => server.requests.filter(({ path }) => path === '/api/user-walls').length
      const before = asked()
      let go = () => {}
      const until = new Promise<void>((resolve) => (go = resolve))
      server.fault('GET /api/user-walls', { until, times: 1 })
      return { isAsked: () => eventually(() => expect(asked()).toBeGreaterThan(before)), go }
    },
  }
}

type Here = ReturnType<Awaited<ReturnType<typeof start>>['computer']>

type Side = { walls: { id?: unknown; panels?: unknown }[]; setups: { name?: unknown }[] }
const summaryOf = ({ walls, setups }: Side) => [
  ...walls.map(({ id, panels }) => `${String(id)} at ${(panels as { y: number }[])[0]?.y}`).sort(),
  ...setups.map(({ name }) => String(name)).sort(),
]
const summaryOnComputer = ({ settings, scenes }: Pick<Computer, 'settings' | 'scenes'>) =>
  summaryOf({ walls: settings.current().walls, setups: scenes.wallScenesOfAllUsers() })

test('a first sign-in brings all walls and their scenes to the account, and from there to another computer', async () => {
  const { anna, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a', 'b'), wall('den', 'c'))
  const thumbData = `data:image/jpeg;base64,${Buffer.from('small').toString('base64')}`
  const pieces = [
    { tvKey: 'a', contentId: '1', version: '2030:01:01 10:00:00', thumbData },
    { tvKey: 'b', source: { kind: 'local', localPath: '/b', recipe: null, title: null } as const },
  ]
  await here.save('Evening', 'hall', pieces)
  await here.save('Ahead', 'hall', [pieces[1]!])
  await report(here)
  const there = computer()
  await report(there)
  expect([summaryOf(anna), summaryOnComputer(there)]).toEqual(
    Array(2).fill(['den at 0', 'hall at 0', 'Evening']),
  )
  expect(there.scenes.scenesOfAllUsers()[0]?.items).toEqual([
    expect.objectContaining({
      contentId: '1',
      version: '2030:01:01 10:00:00',
      thumbUrl: expect.stringMatching(/^http.*jpg$/) as string,
    }),
  ])
})

test('changes made while a slow account answers are kept, together with a phone’s changes', async () => {
  const { anna, computer, report, holdWalls } = await start()
  const here = computer()
  const [hall, den, attic] = [wall('hall', 'a'), wall('den', 'b'), wall('attic', 'c')]
  await here.hang(hall, den, attic)
  for (const name of ['Kept', 'Deleted']) await here.save(name, 'hall')
  await here.save('Of the den', 'den')
  await report(here)

  anna.walls.push({ ...wall('phone', 'd') })
  const { isAsked, go } = holdWalls()
  const reported = report(here)
  await isAsked()
  await here.hang(moved(hall, 40), attic, wall('new', 'b'))
  await here.remove('Deleted')
  await here.save('New', 'new', [{ tvKey: 'b', contentId: '2' }])
  go()
  await reported
  await here.idle()
  await report(here)
  const there = computer()
  await report(there)
  const expected = ['attic at 0', 'hall at 40', 'new at 0', 'phone at 0', 'Kept', 'New']
  expect([summaryOnComputer(here), summaryOf(anna), summaryOnComputer(there)]).toEqual(
    Array(3).fill(expected),
  )
})

test("a phone's new wall stays when a page that doesn't know it yet changes other walls", async () => {
  const { anna, computer, report } = await start()
  const here = computer()
  const seen = [wall('hall', 'a'), wall('den', 'b')]
  await here.hang(...seen)
  await report(here)
  anna.walls.push({ ...wall('phone', 'c') })
  await report(here)
  await here.change(seen, [moved(seen[0]!, 40), wall('new', 'd')])
  await here.idle()
  const expected = ['hall at 40', 'new at 0', 'phone at 0']
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual([expected, expected])
})

const faults: Fault[] = [{ status: 500 }, { breaks: true }, { silent: 'at once' }]
test.each(faults)(
  'changes that could not be sent to the account are kept after a restart: %j',
  async (fault) => {
    const { server, anna, computer, report } = await start()
    const folder = testFolder()
    const here = computer({ folder, timeoutMs: 200 })
    const [hall, den] = [wall('hall', 'a'), wall('den', 'b')]
    await here.hang(hall, den)
    for (const name of ['Kept', 'Edited', 'Deleted']) await here.save(name, 'hall')
    await report(here)

    const mend = server.fault('/api/*', fault)
    await here.hang(moved(hall, 40), wall('new', 'b'))
    await here.remove('Deleted')
    const edited = [{ tvKey: 'a', contentId: '2' }]
    await here.save('Edited', 'hall', edited)
    await here.idle()
    mend()
    anna.walls.push({ ...wall('phone', 'd') })
    const later = computer({ folder })
    await report(later)
    const expected = ['hall at 40', 'new at 0', 'phone at 0', 'Edited', 'Kept']
    expect([summaryOnComputer(later), summaryOf(anna)]).toEqual([expected, expected])
    expect(anna.setups.find(({ name }) => name === 'Edited')?.tvs).toMatchObject(edited)
  },
)

test('what another device has deleted is deleted here too, except a scene with unsent edits', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'), wall('den', 'b'))
  for (const name of ['Kept', 'Deleted']) await here.save(name, 'hall')
  for (const name of ['Of the den', 'Edited']) await here.save(name, 'den')
  const results = [{ tvKey: 'b', success: true, contentId: '1', categoryId: null } as never]
  await here.recentSends.recordSend({ wallId: 'den', name: 'Sent', results })
  await report(here)
  const mend = server.fault('/api/*', { status: 500 })
  await here.save('Edited', 'den', [{ tvKey: 'b', contentId: '2' }])
  await here.idle()
  mend()

  anna.walls = anna.walls.filter(({ id }) => id !== 'den')
  anna.setups = anna.setups.filter(({ name }) => name === 'Kept')
  const onChanged = vi.spyOn(here.walls, 'onChanged')
  await here.hang(moved(wall('hall', 'a'), 40), wall('den', 'b'))
  await here.idle()
  await report(here)
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual(Array(2).fill(['hall at 40', 'Kept']))
  expect(here.scenes.scenesOfAllUsers().map(({ name, wallId }) => [name, wallId])).toContainEqual([
    'Edited',
    null,
  ])
  expect(here.recentSends.list('den')).toEqual([])
  expect(onChanged).toHaveBeenCalled()
})

test('a wall that a phone has deleted while somebody else was signed in here stays deleted', async () => {
  const { anna, ben: other, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'), wall('den', 'b'))
  await report(here)
  await report(here, ben)
  anna.walls = anna.walls.filter(({ id }) => id !== 'den')
  await report(here)
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual([['hall at 0'], ['hall at 0']])
  await report(here, ben)
  expect([summaryOnComputer(here), summaryOf(other)]).toEqual(Array(2).fill(['den at 0', 'hall at 0']))
})

test.each<[string, (sceneId: string) => Fault['body'], times?: number]>([
  ['a web page', () => 'html'],
  ['no lists', () => 'ok'],
  ['rows without ids', () => ({ json: { walls: [{}], setups: [{}] } })],
  ['only ids', (id) => ({ json: { walls: [{ id: 'hall' }], setups: [{ id, wallId: 'hall' }] } })],
  ['empty lists once', () => ({ json: { walls: [], setups: [] } }), 1],
  ['no scenes once', () => ({ json: { walls: [moved(wall('hall', 'a'), 40)], setups: [] } }), 1],
])('an account that answers %s deletes nothing', async (_, body, times) => {
  const { server, anna, computer, report } = await start()
  const here = computer()
  await here.hang(moved(wall('hall', 'a'), 40))
  const { id } = await here.save('Evening', 'hall')
  await report(here)
  const mend = server.fault('GET /api/user-walls', { body: body(id), times })
  await report(here)
  mend()
  expect(here.scenes.get(id)?.items).toHaveLength(1)
  // With the id "..", the folder of the scene's thumbnails would be the data folder itself.
  anna.setups.push({ id: '..', wallId: 'hall', name: 'Odd', tvs: [] }, { id: 'x', wallId: 'gone', tvs: [] })
  await report(here)
  expect(summaryOnComputer(here)).toEqual(['hall at 40', 'Evening'])
})

test("an account gets every wall, but no other user's scenes, and leaves those as they are", async () => {
  const { server, anna, ben: other, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'), wall('den', 'b'))
  const thumbData = `data:image/jpeg;base64,${Buffer.from("Anna's photo").toString('base64')}`
  const source = { kind: 'local', localPath: '/photo', recipe: null, title: null } as const
  const pieces = [{ tvKey: 'b', contentId: '1', thumbData, source }]
  await here.save('From before', 'hall', pieces)
  await report(here)
  await here.save('Kept', 'den', pieces)
  await here.idle()
  // The upload of this scene fails, and is repeated only when Anna signs in again. The scene still belongs to her.
  const mend = server.fault('/api/user-walls/setups/*', { status: 500 })
  const late = await here.save('Late', 'den', pieces)
  await here.idle()
  mend()
  await here.session.clearSessionUser()
  const looks = () =>
    here.scenes.scenesOfAllUsers().map(({ name, items }) => [name, items[0]!.source, items[0]!.thumb])
  const before = looks()

  server.requests.length = 0
  await report(here, ben)
  expect(summaryOf(other)).toEqual(['den at 0', 'hall at 0'])
  // When Ben shows Anna's scene, a piece may be sent again, which changes the scene.
  await here.scenes.storePieceId(late.id, 'b', { contentId: '2' })
  await here.walls.pushScene(late.id)
  other.walls = []
  await report(here, ben)
  await here.hang(wall('hall', 'a'))
  const bens = await here.save("Ben's", 'hall')
  await here.idle()
  await here.hang()
  await here.idle()
  expect(looks()).toEqual(before)
  await here.remove('Kept')
  await here.idle()
  const sent = server.requests.flatMap(({ path }) => path.match(/setups.*/) ?? [])
  expect(sent).toEqual([`setups/${bens.id}`])

  await report(here)
  const all = ['den at 0', 'hall at 0', 'From before', 'Kept', 'Late']
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual([all, all])
  expect(anna.setups.find(({ name }) => name === 'Late')?.tvs).toMatchObject([{ contentId: '2' }])
})

test('after an update from an earlier version, a wall that a phone has deleted before stays deleted', async () => {
  const { anna, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'), wall('den', 'b'))
  anna.walls.push({ ...wall('hall', 'a') })
  await here.storage.atomicWrite('wallCloudSync.knownWallIds', ['hall', 'den'])
  here.walls.assignOldWallsToLastUser({ id: anna.id, email: null })
  await report(here)
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual(Array(2).fill(['hall at 0']))
})

test.each([
  ['the user of the last sync', { userId: 'anna', ids: ['hall'] }, []],
  ['the next user, if an earlier version stored no user', ['hall'], ['Evening']],
])('scenes without an owner belong to %s', async (_, known, onBens) => {
  const { anna, ben: other, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'))
  const { id } = (await here.scenes.create(
    'Evening',
    [{ tvKey: 'a', tvName: null, contentId: '1' }],
    'hall',
  ))!
  await here.scenes.synced.markSynced(id, [], new Date().toISOString())
  const isNamed = !Array.isArray(known)
  await here.storage.atomicWrite(
    'wallCloudSync.knownWallIds',
    isNamed ? { ...known, userId: anna.id } : known,
  )
  await report(here, ben)
  expect(other.setups.map(({ name }) => name)).toEqual(onBens)
  expect(here.scenes.get(id)).not.toBeNull()
})

test.each(['html', 'ok', 'empty'] as const)(
  'a scene whose upload gets an invalid answer (%s) is sent again, and doesn’t keep other scenes from being sent',
  async (body) => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    await here.hang(wall('hall', 'a'))
    for (const name of ['One', 'Two']) await here.save(name, 'hall')
    server.fault('/api/user-walls/setups/*', { body, carriedOut: false, times: 1 })
    await report(here)
    expect(anna.setups).toHaveLength(1)
    await report(here)
    expect([summaryOnComputer(here), summaryOf(anna)]).toEqual(Array(2).fill(['hall at 0', 'One', 'Two']))
  },
)

test('a sync stops when its user signs out', async () => {
  const { ben: other, computer, report, holdWalls } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'))
  const { isAsked, go } = holdWalls()
  const reported = report(here)
  await isAsked()
  await here.session.clearSessionUser()
  const next = report(here, ben)
  go()
  await Promise.all([reported, next])
  expect(summaryOf(other)).toEqual(['hall at 0'])
  expect(summaryOnComputer(here)).toEqual(['hall at 0'])
})

test('a scene is sent together with its missing wall, and deleted on the account once it leaves the wall', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer()
  await report(here)
  server.fault('PUT /api/user-walls', { status: 500, times: 1 })
  await here.hang(wall('hall', 'a'))
  const { id } = await here.save('Evening', 'hall')
  await here.idle()
  expect(summaryOf(anna)).toEqual(['hall at 0', 'Evening'])

  await here.scenes.save({ id, wallId: null, items: here.scenes.get(id)!.items })
  await report(here)
  expect(summaryOf(anna)).toEqual(['hall at 0'])
  expect(here.scenes.get(id)?.wallId).toBeNull()
})

test('a TV whose key is changed by the account stays on its wall and in its scenes, on both sides', async () => {
  const { anna, computer, report } = await start()
  const here = computer()
  const ip = '192.168.77.21'
  const key = `manual:${ip}`
  await here.changeTvs([{ ip, deviceKey: key }])
  await here.hang(wall('hall', key))
  await here.save('Evening', 'hall', [{ tvKey: key, contentId: '1' }])
  await here.recentSends.recordSend({
    wallId: 'hall',
    name: 'Sent',
    results: [{ tvKey: key, success: true, contentId: '1', categoryId: null } as never],
  })
  await report(here)
  anna.tvList.tvs = [{ ip, deviceKey: 'own' }]
  await report(here)
  const keysOf = (list: readonly object[]) => JSON.stringify(list).match(/(?<="tvKey":")[^"]+/g)
  for (const list of [
    here.settings.current().walls,
    here.scenes.scenesOfAllUsers(),
    here.recentSends.list('hall'),
    anna.walls,
    anna.setups,
  ]) {
    expect(keysOf(list)).toEqual(['own'])
  }
})

test('what two computers and a phone add and delete at the same moment, on a slow account, is the same everywhere', async () => {
  const { server, anna, computer, report } = await start()
  const [here, there] = [computer({ checkAfterMs: 50 }), computer({ checkAfterMs: 50 })]
  const [hall, den] = [wall('hall', 'a'), wall('den', 'b')]
  await here.hang(hall, den)
  await here.save('Evening', 'hall')
  for (const one of [here, there]) await report(one)
  server.fault('/api/user-walls', { delayMs: 30 })
  server.fault('/api/user-tvs', { delayMs: 30 })
  await Promise.all([
    here.hang(hall, den, wall('here', 'c')),
    there.hang(hall, wall('there', 'd')),
    here.changeTvs([{ deviceKey: 'c', ip: '192.168.77.23' }]),
    there.changeTvs([{ deviceKey: 'd', ip: '192.168.77.24' }]),
  ])
  await here.save('New', 'here', [{ tvKey: 'c', contentId: '2' }])
  anna.walls = [...anna.walls, { ...wall('phone', 'e') }]
  for (const one of [here, there, here]) await one.idle()
  for (const one of [here, there]) await report(one)
  const expected = ['hall at 0', 'here at 0', 'phone at 0', 'there at 0', 'Evening', 'New']
  expect([summaryOnComputer(here), summaryOnComputer(there), summaryOf(anna)]).toEqual(
    Array(3).fill(expected),
  )
  expect([here.tvs().sort(), there.tvs().sort()]).toEqual(Array(2).fill(['c', 'd']))
})

test('a wall whose first upload got no answer comes back if a slow device replaces the list without it', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer({ checkAfterMs: 100 })
  await here.hang(wall('hall', 'a'))
  await report(here)
  const old = anna.walls
  server.fault('PUT /api/user-walls', { breaks: true, times: 1 })
  await here.hang(wall('hall', 'a'), wall('new', 'b'))
  const sent = () => server.requests.findLastIndex(({ method }) => method === 'PUT')
  await eventually(() => expect(summaryOf(anna)).toContain('new at 0'))
  await eventually(() =>
    expect(server.requests.slice(sent() + 1)).toMatchObject([{ method: 'GET', status: 200 }]),
  )
  anna.walls = old
  await here.idle()
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual(Array(2).fill(['hall at 0', 'new at 0']))
})

test('a new wall stays if the account carries out an older request late, which Orvella has given up', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer({ checkAfterMs: 300, timeoutMs: 150 })
  await here.hang(wall('hall', 'a'))
  await report(here)
  const isSent = vi.spyOn(here.account, 'replaceWalls')
  server.fault('PUT /api/user-walls', { silent: 'at once', times: 1 })
  await here.hang(wall('hall', 'a'), wall('given up', 'b'))
  await eventually(() => expect(isSent).toHaveBeenCalledOnce())
  await here.hang(wall('hall', 'a'), wall('given up', 'b'), wall('new', 'c'))
  await eventually(() => expect(summaryOf(anna)).toContain('new at 0'))
  anna.walls = anna.walls.filter(({ id }) => id !== 'new')
  await here.idle()
  const expected = ['given up at 0', 'hall at 0', 'new at 0']
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual([expected, expected])
})

test.each([
  ['the wall', (here: Here) => here.hang(moved(wall('hall', 'a'), 40))],
  ['one of its scenes', (here: Here) => here.save('Edited', 'hall', [{ tvKey: 'a', contentId: '2' }])],
])('a wall that another device has deleted comes back with all scenes when %s is edited', async (_, edit) => {
  const { anna, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'))
  for (const name of ['Edited', 'Kept']) await here.save(name, 'hall')
  await report(here)
  anna.walls = anna.setups = []
  await edit(here)
  await here.idle()
  await report(here)
  const [at, ...scenes] = summaryOnComputer(here)
  expect([at, scenes, summaryOf(anna)]).toEqual([
    expect.stringContaining('hall'),
    ['Edited', 'Kept'],
    summaryOnComputer(here),
  ])
})

test.each([
  ['gone', 'unchanged', null, []],
  ['there', 'edited', '2', ['New']],
])(
  'a scene deleted on one computer is %s if the other one, whose first upload got no answer, sends it %s',
  async (_, _how, contentId, expected) => {
    const { server, anna, computer, report } = await start()
    const [here, there] = [computer(), computer()]
    await here.hang(wall('hall', 'a'))
    for (const one of [here, there]) await report(one)
    const mend = server.fault('PUT /api/user-walls/setups/*', { breaks: true })
    await there.save('New', 'hall')
    await there.idle()
    mend()
    await report(here)
    await here.remove('New')
    await here.idle()
    if (contentId) await there.save('New', 'hall', [{ tvKey: 'a', contentId }])
    for (const one of [there, here, there]) await report(one)
    const all = ['hall at 0', ...expected]
    expect([summaryOnComputer(here), summaryOnComputer(there), summaryOf(anna)]).toEqual(Array(3).fill(all))
  },
)

test('a scene that is renamed while a sync finds it deleted elsewhere stays', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer()
  await here.hang(wall('hall', 'a'))
  const { id } = await here.save('Evening', 'hall')
  await report(here)
  anna.setups = []
  // The sync sends this new scene first. "Evening" is renamed during that request.
  await here.scenes.create('New', [{ tvKey: 'a', tvName: null, contentId: '7' }], 'hall')
  let go = () => {}
  server.fault('PUT /api/user-walls/setups/*', {
    until: new Promise<void>((resolve) => (go = resolve)),
    times: 1,
  })
  const before = server.requests.length
  const reported = report(here)
  await eventually(() =>
    expect(server.requests.slice(before).some(({ path }) => /setups/.test(path))).toBe(true),
  )
  await here.scenes.rename(id, 'Late evening')
  go()
  await reported
  expect(summaryOnComputer(here)).toEqual(['hall at 0', 'Late evening', 'New'])
})

test('a wall made before signing in gives its scenes and automations to the wall of the account that has its TVs', async () => {
  const { anna, computer, report } = await start()
  anna.walls = [{ ...wall('hall', 'a', 'b') }]
  const here = computer()
  await here.hang(wall('made before', 'a', 'b'))
  await here.save('Evening', 'made before')
  const target = { kind: 'wall', wallId: 'made before' }
  const action = { type: 'set-brightness', params: { value: 1, target } } as never
  await here.storeAutomations([{ id: 'dim', name: 'Dim', storageScope: 'local', action }])
  await report(here)
  expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([
    { action: { params: { target: { wallId: 'hall' } } } },
  ])
  expect([summaryOnComputer(here), summaryOf(anna)]).toEqual(Array(2).fill(['hall at 0', 'Evening']))
})
