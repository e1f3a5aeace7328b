import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { SceneSaveItem, RecentSend } from '../../shared/bridge/scenesAndWalls'
import { testFolder } from '../storage/testFolder'
import { testStore } from '../storage/testStore'
import { SentArtRecord } from '../sending/sentArt/sentArtRecord'
import { UploadLedger } from '../sending/uploadLedger'
import { SceneService } from './sceneService'
import { createSyncedSceneSourceFinder } from './sceneSources'

function createScenes() {
  const folder = testFolder()
  const storage = testStore()
  let minute = 0
  const now = () => new Date(Date.UTC(2030, 0, 1, 0, minute++))
  return { folder, storage, scenes: new SceneService(storage, folder, now) }
}

const picture = (text: string) => `data:image/jpeg;base64,${Buffer.from(text).toString('base64')}`
const item = (tvKey: string, contentId: string | null, more: Partial<SceneSaveItem> = {}): SceneSaveItem => ({
  tvKey,
  tvName: tvKey,
  contentId,
  thumbData: picture(`${tvKey} ${contentId}`),
  ...more,
})
const send: RecentSend = {
  id: 'a1-b2',
  wallId: 'wall',
  name: 'Sent',
  createdAt: '2029-12-31T00:00:00.000Z',
  shownAt: null,
  tvs: [{ tvKey: 'hall', contentId: 'MY_F1', categoryId: null, thumb: null }],
}

test('an edit keeps the fields that it doesn’t contain, and deletes unused thumbnails', async () => {
  const { folder, scenes } = createScenes()
  const scene = (await scenes.create(' Evening ', [item('hall', '1'), item('den', '1')], 'wall'))!
  await scenes.save({ id: scene.id, emoji: '🌙🌙🌙🌙🌙🌙🌙🌙🌙', color: '#abc', items: scene.items })
  await scenes.synced.markSynced(
    scene.id,
    [{ tvKey: 'hall', contentId: '1', thumbUrl: 'https://a/1.jpg' }],
    'then',
  )

  const [hall] = scenes.get(scene.id)!.items
  const edited = await scenes.save({
    id: scene.id,
    name: ' ',
    color: '',
    items: [{ ...hall!, thumbUrl: null }, item('den', '2'), { tvKey: 'none', tvName: null }],
  })
  expect(edited).toMatchObject({
    name: 'Evening',
    wallId: 'wall',
    emoji: '🌙🌙🌙🌙🌙🌙🌙🌙',
    color: null,
    cloudSyncedAt: 'then',
    items: [
      { thumb: hall!.thumb, thumbUrl: 'https://a/1.jpg' },
      { contentId: '2', thumbUrl: null },
    ],
  })
  expect(edited!.items.map(({ thumb }) => readFileSync(thumb!, 'utf8'))).toEqual(['hall 1', 'den 2'])
  expect(readdirSync(join(folder, scene.id))).toHaveLength(2)
  expect(await scenes.save({ id: scene.id, items: [] })).toBeNull()
  await expect(scenes.save({ id: 'gone', items: [] })).rejects.toThrow('That scene is gone.')
})

test('a thumbnail can be copied from another scene, but not from any other file', async () => {
  const { scenes } = createScenes()
  const first = (await scenes.create('One', [item('hall', '1')]))!
  const secret = join(testFolder(), 'secret.jpg')
  writeFileSync(secret, 'secret')
  const thumbs = [first.items[0]!.thumb, secret, `${first.items[0]!.thumb}/../../../secret.jpg`]
  const copy = await scenes.create(
    'Two',
    thumbs.map((thumb, index) => item(`tv ${index}`, '1', { thumbData: null, thumb })),
  )
  const [kept, ...others] = copy!.items.map(({ thumb }) => thumb)
  expect(kept).not.toBe(first.items[0]!.thumb)
  expect(readFileSync(kept!, 'utf8')).toBe('hall 1')
  expect(others).toEqual([null, null])
})

test('copies of a scene get unique names', async () => {
  const { scenes } = createScenes()
  const { id } = (await scenes.create('Evening', [item('hall', '1')]))!
  const copies = [
    await scenes.duplicate(id),
    await scenes.duplicate(id),
    await scenes.duplicate(id, ' Other '),
  ]
  expect(copies.map(({ name }) => name)).toEqual(['Evening copy', 'Evening copy 2', 'Other'])
  expect(copies.every(({ items }) => existsSync(items[0]!.thumb!))).toBe(true)
  await scenes.markShown(id)
  expect(scenes.scenesOfAllUsers().map(({ name }) => name)).toEqual([
    'Evening',
    'Other',
    'Evening copy 2',
    'Evening copy',
  ])
})

test('a copy of a scene from the account has its pictures', async () => {
  const { scenes } = createScenes()
  const thumbUrl = 'https://pictures.example/1.jpg'
  await scenes.synced.putFromCloud({
    id: 'x',
    wallId: 'hall',
    tvs: [{ tvKey: 'a', contentId: '1', thumbUrl }],
  })
  expect((await scenes.duplicate('x')).items).toMatchObject([{ thumb: null, thumbUrl }])
})

test('a change that can’t be saved throws, and the stored scene keeps its thumbnails', async () => {
  const { folder, storage, scenes } = createScenes()
  const scene = (await scenes.create('Evening', [item('hall', '1')]))!
  const refusal = vi.spyOn(storage, 'atomicWrite').mockResolvedValue(false)
  const changes = [
    () => scenes.save({ id: scene.id, items: [item('hall', '2')] }),
    () => scenes.create('New', [item('hall', '2')]),
    () => scenes.duplicate(scene.id),
    () => scenes.remove(scene.id),
  ]
  for (const change of changes) await expect(change()).rejects.toThrow("couldn't save your scenes")
  refusal.mockRestore()
  expect([readdirSync(folder), readdirSync(join(folder, scene.id)).length]).toEqual([[scene.id], 1])
  expect(existsSync(scenes.get(scene.id)!.items[0]!.thumb!)).toBe(true)
})

test('saving a recent send twice makes only one scene, which can be found by its pieces', async () => {
  const { scenes } = createScenes()
  expect(await scenes.createFromRecentSend(send)).toMatchObject({ id: send.id, name: 'Sent', wallId: 'wall' })
  expect(await scenes.createFromRecentSend(send, 'Kept')).toMatchObject({ name: 'Kept' })
  expect(scenes.scenesOfAllUsers()).toHaveLength(1)
  const piece = { tvKey: 'hall', contentId: 'MY_F1', version: '2030:01:01 10:00:00' }
  expect(scenes.findOnWall('wall', [piece])?.name).toBe('Kept')
  await scenes.storePieceId(send.id, 'hall', { version: '2030:01:02 10:00:00' })
  expect(scenes.findOnWall('wall', [piece])).toBeNull()
  expect(await scenes.removeForWall('wall')).toBe(1)
})

test('an update from the account changes a wall’s scene but keeps what only this computer knows', async () => {
  const { scenes } = createScenes()
  const source = { kind: 'remote', url: 'https://a/1.jpg', recipe: null, title: null } as const
  const scene = (await scenes.create(
    'Evening',
    [item('hall', '1', { source }), item('den', '1'), item('attic', null, { source })],
    'wall',
  ))!
  const cloud = { id: scene.id, wallId: 'wall', name: 'Night', tvs: [{ tvKey: 'hall', contentId: '1' }] }
  const [hall, , attic] = scene.items
  expect(await scenes.synced.putFromCloud(cloud)).toMatchObject({ name: 'Night', items: [hall, attic] })
  await scenes.save({ id: scene.id, wallId: null, items: [item('hall', '1')] })
  expect(await scenes.synced.putFromCloud(cloud)).toBeNull()
})

test('a scene from another computer knows the sources of the pieces that this computer has sent', async () => {
  const { storage, scenes } = createScenes()
  const sentArt = new SentArtRecord(storage)
  const tv = { deviceKey: 'hall', name: 'Hall' }
  const hill = { original: null, localPath: '/photos/hill.jpg', title: 'Hill' }
  const urls = { full: 'https://museum.example/sea.jpg' }
  const sea = { original: null, urls }
  const framedElsewhere = { ...sea, variantKey: 'mat', trackAsDistinctVariant: true }
  await sentArt.recordPresent(hill, tv, { contentId: '1' })
  await sentArt.recordPresent(sea, tv, { contentId: '2' })
  await sentArt.recordPresent(framedElsewhere, tv, { contentId: '3' })
  const uploadLedger = new UploadLedger(storage)
  const partOfHill = { kind: 'local', localPath: '/photos/hill.jpg', recipe: null, title: 'Hill' } as const
  await uploadLedger.saveEntry(tv, 'hash', { contentId: '4', source: partOfHill })
  const desktop = { paths: { temp: testFolder(), systemTemp: testFolder() } }
  const findSource = await createSyncedSceneSourceFinder({ sentArt, uploadLedger, desktop })
  const sync = async (contentIds: string[]) => {
    const tvs = contentIds.map((contentId, index) => ({
      tvKey: 'hall',
      contentId,
      thumbUrl: `https://a/${index}`,
    }))
    const scene = await scenes.synced.putFromCloud({ id: 'x', wallId: 'wall', tvs }, findSource)
    return scene!.items.map(
      ({ source }) => source && (source.kind === 'local' ? source.localPath : source.url),
    )
  }
  const known = [hill.localPath, urls.full, null, partOfHill.localPath]
  expect(await sync(['1', '2', '3', '4'])).toEqual(known)
  // The other computer has sent deleted pieces again, so they have new ids.
  expect(await sync(['6', '7', '8', '9'])).toEqual(known)
})

test.each([
  ['replaces all pictures', [item('a', '3'), item('b', '4')], 'ben', false],
  ['replaces one picture', [item('a', '3'), item('b', '2')], 'nobody', false],
  ['only removes a picture', [item('a', '1')], 'anna', true],
])(
  'after another user %s, a scene goes only to the account of the pictures’ owner',
  async (_, items, owner, isSame) => {
    const { scenes } = createScenes()
    const { id } = (await scenes.create('Evening', [item('a', '1'), item('b', '2')], 'wall'))!
    await scenes.synced.setMissingOwners('anna', () => true)
    await scenes.synced.markSynced(id, [], 'then')
    const edited = await scenes.save({ id, items, userId: 'ben' })
    expect(scenes.scenesOfAllUsers()).toEqual([edited])
    // Anna's account still has the old scene under its id, so a scene with another owner needs a new id.
    expect([edited?.owner, edited?.id === id, edited?.cloudSyncedAt]).toEqual([
      owner,
      isSame,
      isSame ? 'then' : undefined,
    ])
    expect(edited!.items.every(({ thumb }) => existsSync(thumb!))).toBe(true)
  },
)
