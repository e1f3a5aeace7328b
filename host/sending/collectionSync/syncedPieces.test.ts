import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import type { CollectionSyncRequest, TvSyncStatus } from '../../../shared/bridge/library'
import { startArtServer } from '../../../simulators/art/artServer'
import { works } from '../../../simulators/art/works'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestHostWithTvs } from '../../bridge/testHostWindow'
import { plainPicture } from '../../images/testPictures'
import { eventually } from '../../../script/eventually'

/**
 * Connects a TV with three old photos, and starts a server with catalogue pictures. `sync` sends the given pictures to
 * the TV as a collection.
 */
async function start(options: TvOptions = {}) {
  const [home, art] = await Promise.all([
    startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 3, ...options }] }),
    startArtServer(),
  ])
  const window = createTestHostWithTvs(home.lan)
  onTestFinished(async () => {
    window.close()
    home.stop()
    await art.close()
  })
  const tv = home.tvs[0]!
  await window.saveTvs({ ip: tv.ip, name: tv.name, deviceKey: tv.id })
  await window.ask('settings.updateLibraryPreferences', { saveFolderPath: window.desktop.paths.pictures })
  const pictures: Artwork[] = works.slice(0, 4).map(({ id, title }) =>
    artworkFromRecord({
      ...{ id: `row ${id}`, image_id: id, source: 'met', title },
      urls: { full: `${art.origin}/works/${id}.jpg?w=400` },
    }),
  )
  const sync = (remoteImages: Artwork[], request: Partial<CollectionSyncRequest> = {}) =>
    window.ask('collections.applyCollectionToConnectedTv', {
      ...{ collectionId: 'sea', tvKey: tv.id, remoteImages },
      ...request,
    }) as Promise<TvSyncStatus>
  const onTv = () => {
    const old = tv.gallery.pieces.filter(({ work }) => work).length
    return { old, sent: tv.gallery.pieces.length - old }
  }
  return { ...window, art, tv, pictures, sync, onTv }
}
type Started = Awaited<ReturnType<typeof start>>

test.each<[string, (started: Started) => Promise<unknown>]>([
  [
    'none of its pictures could be loaded',
    async ({ art, pictures, sync }) => {
      const mend = art.fault('GET /*', { status: 404 })
      await sync(pictures, { clearScope: 'all' })
      mend()
    },
  ],
  [
    'the TV has refused to delete',
    async ({ tv, pictures, sync }) => {
      tv.planAnswer('delete_image_list', { error: '-1' })
      await expect(sync(pictures, { clearScope: 'all' })).rejects.toThrow()
    },
  ],
])('"Replace All" deletes the old pieces when it is resumed, if %s before', async (_, fail) => {
  const started = await start()
  await fail(started)
  expect(started.onTv()).toEqual({ old: 3, sent: 0 })
  expect(await started.sync(started.pictures, { resume: true })).toMatchObject({ state: 'completed' })
  expect(started.onTv()).toEqual({ old: 0, sent: 4 })
})

test('"Re-send" deletes only pictures that no other collection has, also after a failed attempt', async () => {
  const { sync, art, pictures, onTv, tv } = await start()
  const [first, second, third, fourth] = pictures as [Artwork, Artwork, Artwork, Artwork]
  await sync([first, second, third])
  await sync([third, fourth], { collectionId: 'winter' })
  expect(onTv()).toEqual({ old: 3, sent: 4 })
  // The collection now contains only `first`. The collection "winter" still contains `third`, so only `second` may be
  // deleted. As long as `first` can't be downloaded, nothing is deleted.
  const mend = art.fault('GET /*', { status: 404 })
  expect(await sync([first], { clearScope: 'collection' })).toMatchObject({ state: 'failed' })
  expect(onTv()).toEqual({ old: 3, sent: 4 })
  mend()
  expect(await sync([first], { clearScope: 'collection' })).toMatchObject({ uploadedCount: 1 })
  expect(onTv()).toEqual({ old: 3, sent: 3 })
  await sync([], { clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 2 })

  // `fourth` can't be downloaded any more, so its old copy must stay on the TV.
  const broken = { ...fourth, urls: { full: `${art.origin}/works/none.jpg` } }
  await sync([third, broken], { collectionId: 'winter', clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 2 })
  expect(tv.receivedRequests('delete_image_list')).toHaveLength(4)
})

test('a picture that has left both of its collections is deleted when the second one is re-sent', async () => {
  const { sync, pictures, onTv } = await start()
  const [first, shared, third] = pictures as [Artwork, Artwork, Artwork]
  await sync([first, shared])
  await sync([shared, third], { collectionId: 'winter' })
  await sync([first], { clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 3 })
  await sync([third], { collectionId: 'winter', clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 2 })
})

test.each<[string, (started: Started) => Promise<unknown>]>([
  [
    'the connection breaks',
    async ({ sync, tv, pictures }) => {
      tv.planAnswer('delete_image_list', { silent: true })
      const running = sync(pictures.slice(2, 3), { collectionId: 'winter', clearScope: 'all' })
      await eventually(() => expect(tv.gallery.pieces).toEqual([]))
      tv.servers.cutAllConnections()
      expect(await running).toMatchObject({ state: 'interrupted' })
    },
  ],
  [
    'the TV takes too long',
    async ({ sync, tv, pictures, host }) => {
      const ids = tv.gallery.pieces.map(({ contentId }) => contentId)
      vi.spyOn(host.pieceActions, 'delete').mockResolvedValueOnce({ deleted: [], failed: ids })
      const running = sync(pictures.slice(2, 3), { collectionId: 'winter', clearScope: 'all' })
      await expect(running).rejects.toThrow('remove 2 images')
      for (const id of ids) tv.deletePiece(id)
    },
  ],
])(
  'a phone’s photo stays if it gets the id of a piece whose deletion wasn’t confirmed, on a TV without dates: %s',
  async (_, failToDelete) => {
    const started = await start({ dates: 'none', pieces: 0 })
    const { sync, tv, pictures } = started
    await sync(pictures.slice(0, 2))
    await failToDelete(started)
    const photo = await tv.receivePictureFromPhone(await plainPicture(384, 216, [1, 2, 3]).jpeg().toBuffer())
    await sync(pictures.slice(2, 3), { collectionId: 'winter', resume: true })
    expect(tv.gallery.pieces).toEqual([photo, expect.anything()])
  },
)

test('the pieces that an earlier version has recorded belong to their collection', async () => {
  const { sync, host, pictures, onTv, tv } = await start()
  const { items } = await sync(pictures.slice(0, 2))
  const entries = await host.uploadLedger.getEntries({ deviceKey: tv.id })
  for (const [hash, { collections: _none, ...entry }] of Object.entries(entries)) {
    await host.uploadLedger.saveEntry({ deviceKey: tv.id }, hash, entry)
  }
  await host.storage.atomicDelete('syncedPiecesAreInLedger')
  expect(Object.values(items)).toHaveLength(2)
  await sync([], { clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 0 })
})

test('a picture that is removed from its collection during the sync isn’t sent', async () => {
  const { sync, ask, pictures, onTv } = await start({ confirmAfterMs: 200 })
  const running = sync(pictures)
  await eventually(() => expect(onTv().sent).toBe(1))
  await ask('collections.picturesChanged', 'sea', pictures.slice(0, 3))
  expect(await running).toMatchObject({ state: 'completed', uploadedCount: 3, totalItems: 3 })
})

test.each([
  { clearScope: 'collection', left: 3 },
  { clearScope: 'all', left: 2 },
] as const)(
  'pictures that are removed from their collection while it is re-sent leave the TV, unless another collection has them: %o',
  async ({ clearScope, left }) => {
    const { sync, ask, pictures, onTv, tv } = await start({ confirmAfterMs: 200 })
    await sync(pictures)
    await sync(pictures.slice(2, 3), { collectionId: 'winter' })
    const running = sync(pictures, { clearScope })
    await eventually(() => expect(tv.receivedRequests('send_image')).toHaveLength(5))
    await ask('collections.picturesChanged', 'sea', pictures.slice(0, 2))
    expect(await running).toMatchObject({ state: 'completed', uploadedCount: 2 })
    expect(onTv().sent).toBe(left)
  },
)

test('a sync ends when its TV is removed', async () => {
  const { sync, ask, host, pictures, onTv } = await start({ confirmAfterMs: 200 })
  const running = sync(pictures)
  await eventually(() => expect(onTv().sent).toBe(1))
  await ask('settings.updateTvPreferences', { selectedTVs: [] })
  expect(await running).toMatchObject({ state: 'interrupted' })
  expect([onTv().sent, host.pool.status()]).toEqual([1, []])
})

test('a guest’s sync goes on under the collection’s new id when the guest signs in', async () => {
  const { sync, ask, desktop, host, onTv, tv } = await start({ confirmAfterMs: 200 })
  const localInputs = await Promise.all(
    [1, 2, 3].map(async (number) => {
      const localPath = join(desktop.paths.pictures, `${number}.jpg`)
      await plainPicture(384, 216, [number * 50, 20, 20])
        .jpeg()
        .toFile(localPath)
      return { id: localPath, isLocal: true, localPath }
    }),
  )
  const collectionMeta = { name: 'Sea', isLocalOnly: true, isSystemCollection: false, isProtected: false }
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs, collectionMeta })
  const running = sync([])
  await eventually(() => expect(onTv().sent).toBe(1))
  const request = { sourceCollectionId: 'sea', targetCollectionId: '77', userId: 'anna' }
  await ask('collections.promoteLocalOnly', request)
  expect(await running).toMatchObject({ state: 'completed', uploadedCount: 3 })
  expect(await host.library.listTvSyncStatuses()).toMatchObject([{ collectionId: '77', state: 'completed' }])
  const uploads = Object.values(await host.uploadLedger.getEntries({ deviceKey: tv.id }))
  expect(uploads.map(({ collections }) => Object.keys(collections!))).toEqual([['77'], ['77'], ['77']])
  await sync([], { collectionId: '77', clearScope: 'collection' })
  expect(onTv()).toEqual({ old: 3, sent: 3 })
})
