// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { eventually } from '../../../script/eventually'
import type { AccountServer } from '../../../simulators/account/accountServer'
import { newCollection, type ImageRow } from '../../../simulators/account/accountState'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge } from '../../../shared/bridge/fake'
import { installTestBridge } from '../../bridge'
import { startTestAccountServer } from '../../window/account/testAccountServer'
import { createAppStore } from '../../appStore'
import { getCollectionDisplayImages } from '../records/collectionDisplayImages'
import { userCollectionsApi } from '../userCollectionsApi'
import { collectionFromDesktopSummary } from '../records/libraryRecords'
import { planReconciliation } from './reconcileWithAccount'
import { createTestLibrary } from './testLibrary'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }
const bea = { email: 'bea@home.example', password: 'secret of Bea' }

let server: AccountServer
let library: ReturnType<typeof createTestLibrary>
let bridge: ReturnType<typeof createFakeBridge>
let store: ReturnType<typeof createAppStore>

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([ada, bea])
  library = createTestLibrary()
  bridge = createFakeBridge({
    collections: library.answers,
    image: { createThumbnail: () => 'AAAA' },
    auth: {
      syncSession: () => null,
      clearSessionUser: () => ({ ok: true }),
      readSavedSession: () => ({ ok: true, session: null }),
      saveSession: () => ({ ok: true }),
      clearSavedSession: () => ({ ok: true }),
    },
  })
  installTestBridge(bridge.bridge)
  store = createAppStore()
  store.getActions().auth.setResolvedSession(true)
})
afterEach(() => server.close())

const actions = () => store.getActions().userCollections
const collections = () => store.getState().userCollections.collections
const named = (name: string) => collections().find((collection) => collection.name === name)
const signIn = (person: typeof ada) => store.getActions().auth.login(person)

/** A delay of the server in milliseconds, long enough for other steps of a test to run before the answer. */
const slowly = 200
const untilAsked = (path: RegExp) => eventually(() => expect(server.requests.at(-1)?.path).toMatch(path))

const row = (id: string, more: Partial<ImageRow> = {}): ImageRow => ({
  id: `row ${id}`,
  image_id: id,
  image_source: 'met',
  image_url: `${id}.jpg`,
  thumbnail_url: null,
  variant_key: '',
  image_metadata: {},
  ...more,
})
/** Creates a collection on a person's account. */
function onAccount(name: string, images: ImageRow[] = [], { email } = ada) {
  const collection = newCollection({ name, images })
  server.person(email).collections.push(collection)
  return collection
}

const photo = artworkFromRecord({ id: 'local-1', isLocal: true, localPath: '/home/photo.jpg' })
/** A crop of a catalogue picture that was made on this computer. */
const crop: Artwork = {
  ...photo,
  original: { source: 'met', id: '42' },
  originalRemoteEntry: {},
  recipe: { recipeVersion: 1 } as Artwork['recipe'],
  variantKey: 'orvella:1',
  processingMode: 'crop',
}

test('a guest’s collection moves to the account after signing in, only once and with its files', async () => {
  const guests = await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
  expect(guests.id).toMatch(/^local-\d+-[a-z0-9]{8}$/)
  await actions().addImageThunk({ collectionId: guests.id, imageData: photo })

  await signIn(ada)
  expect(collections()).toEqual([])
  await Promise.all([actions().loadUserCollections(), actions().loadUserCollections()])
  await actions().loadUserCollections()

  const [onServer, ...others] = server.person(ada.email).collections
  expect([onServer?.name, others]).toEqual(['Sea', []])
  expect(collections().map(({ id }) => id)).toEqual([onServer?.id])
  expect(getCollectionDisplayImages(named('Sea'))).toMatchObject([
    { localPath: photo.localPath, isDesktopOnly: true },
  ])
})

test('each guest collection is created only once on the account, even if the account’s answers are lost', async () => {
  for (const localPath of ['/home/1.jpg', '/home/2.jpg']) {
    const { id } = await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
    await actions().addImageThunk({ collectionId: id, imageData: { ...photo, localPath } })
  }
  onAccount('Sea')
  await signIn(ada)
  server.fault('POST /api/user-collections', { breaks: true, times: 2 })
  for (let load = 0; load < 3; load++) await actions().loadUserCollections()

  expect(server.person(ada.email).collections).toHaveLength(3)
  const shown = collections().map((collection) => getCollectionDisplayImages(collection)[0]?.localPath)
  expect(shown.toSorted()).toEqual(['/home/1.jpg', '/home/2.jpg', undefined])
})

test.each([1, 2])(
  'a new collection exists once, even if %i answers of the account are lost',
  async (times) => {
    await signIn(ada)
    onAccount('Sea')
    await actions().loadUserCollections()
    const sea = { name: 'Sea', emoji: '🌊', color: '#2F6B80' }
    server.fault('/api/user-collections', { breaks: true, times })
    if (times > 1) {
      await expect(actions().saveCollection(sea)).rejects.toThrow()
      await actions().loadUserCollections()
    }
    const { id } = await actions().saveCollection(sea)
    const ids = server.person(ada.email).collections.map((one) => one.id)
    expect(ids).toEqual([id, expect.any(String)])
    expect(collections().map((one) => one.id)).toEqual(expect.arrayContaining(ids))
    expect(collections()).toHaveLength(2)
  },
)

test('a guest collection whose files can’t be moved stays unchanged, and leaves nothing on the account', async () => {
  await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
  library.refuse('promoteLocalOnly')
  await signIn(ada)
  await actions().loadUserCollections()
  expect(server.person(ada.email).collections).toEqual([])
  expect(named('Sea')).toMatchObject({ isLocalOnly: true, userId: server.person(ada.email).id })
})

test('while the library can’t be written, no guest collection is created on the account', async () => {
  await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
  library.refuse('updateMetadata')
  library.refuse('promoteLocalOnly')
  await signIn(ada)
  await actions().loadUserCollections()
  const asked = server.requests.map(({ method, path }) => `${method} ${path}`)
  expect(asked).not.toContain('POST /api/user-collections')
  expect(named('Sea')).toMatchObject({ isLocalOnly: true })
})

test("of two collections deleted elsewhere the one with the user's own photo stays", async () => {
  const [catalogue, mixed] = [onAccount('Catalogue'), onAccount('Mixed')]
  await signIn(ada)
  await actions().loadUserCollections()
  library.append({
    collectionId: catalogue.id,
    remoteImages: [artworkFromRecord({ id: '1' })],
    collectionMeta: { userId: server.person(ada.email).id },
  })
  await actions().addImageThunk({ collectionId: mixed.id, imageData: photo })

  server.person(ada.email).collections = []
  await actions().loadUserCollections()
  expect(collections()).toMatchObject([{ name: 'Mixed', missingFromAccount: 'deleted' }])
  expect([...library.collections.keys()]).toEqual([mixed.id])

  await expect(actions().applyCollectionToTv({ collectionId: mixed.id, tvKey: 'hall' })).rejects.toThrow(
    'sync it to a TV',
  )
  const restored = await actions().restoreMissingCollection(mixed.id)
  expect(restored?.missingFromAccount).toBeFalsy()
  expect(server.person(ada.email).collections.map(({ name }) => name)).toEqual(['Mixed'])
})

test('a photo is kept if it is added while its collection, deleted elsewhere, is being removed', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  const userId = server.person(ada.email).id
  library.append({
    collectionId: trips.id,
    remoteImages: [artworkFromRecord({ id: '1' })],
    collectionMeta: { userId },
  })
  server.person(ada.email).collections = []
  server.fault('/api/user-collections', { delayMs: slowly, times: 1 })
  const loading = actions().loadUserCollections()
  await untilAsked(/user-collections$/)
  await actions().addImageThunk({ collectionId: trips.id, imageData: photo })
  await loading
  expect([named('Trips')?.localArtifacts, library.filesOf(trips.id)]).toMatchObject([
    { length: 2 },
    { length: 2 },
  ])
})

test.each([
  ['a page instead of data', { body: 'html', status: 200 }],
  ['something without a list', { body: 'ok' }],
  ['an error', { status: 500 }],
  ['an answer that breaks off', { breaks: true }],
] as const)('%s from the server removes nothing', async (_, fault) => {
  const trips = onAccount('Trips', [row('42', { variant_key: 'orvella:1' })])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  await actions().loadUserCollections()
  expect(library.filesOf(trips.id)).toMatchObject([{ serverSync: { rowId: 'row 42' } }])

  for (const route of ['/api/user-collections', `/api/user-collections/${trips.id}/images`]) {
    const mend = server.fault(route, fault)
    await actions().refreshCollectionsFromAccount()
    await actions().loadUserCollections({ force: true })
    mend()
    expect(named('Trips')).toMatchObject({ localArtifacts: { length: 1 }, remoteImages: { length: 1 } })
    expect(library.filesOf(trips.id)).toHaveLength(1)
  }
  await actions().loadUserCollections({ force: true })
  expect(named('Trips')).toMatchObject({ imagesLoadFailed: false, remoteImages: { length: 1 } })
})

test.each([
  ['an empty list', { json: [] }],
  ['fewer rows than the stated total', { json: { images: [row('43')], total: 2, totalPages: 1 } }],
  ['the first page again and again', { json: { images: [row('43')], total: 2 } }],
  ['rows without fields', { json: { images: [{}, {}], total: 2 } }],
  ['rows of another collection', { json: { images: [row('8'), row('9')], total: 2 } }],
])('a single wrong answer deletes no file: %s', async (_, body) => {
  const trips = onAccount('Trips', [row('42', { variant_key: 'orvella:1' }), row('43')])
  await signIn(ada)
  await actions().loadUserCollections()
  const userId = server.person(ada.email).id
  const picture = artworkFromRecord({ id: '43', source: 'met' })
  library.append({
    collectionId: trips.id,
    localInputs: [crop],
    remoteImages: [picture],
    collectionMeta: { userId },
  })
  await actions().loadUserCollections()
  expect(library.filesOf(trips.id).map(({ serverSync }) => serverSync?.rowId)).toEqual(['row 43', 'row 42'])
  await new Promise((resolve) => setTimeout(resolve, 2))

  for (const read of [actions().refreshCollectionsFromAccount, actions().loadUserCollections]) {
    // One of the answers announces a second page, and is also the answer to the request for that page.
    const times =
      'total' in body.json && !('totalPages' in body.json) && body.json.images.length === 1 ? 2 : 1
    server.fault(`/api/user-collections/${trips.id}/images`, { body, times })
    await read()
    expect(library.filesOf(trips.id)).toHaveLength(2)
  }
  server.fault('/api/user-collections', { body: { json: [{}, {}] }, times: 1 })
  await actions().loadUserCollections()
  expect([named('Trips')?.missingFromAccount, library.filesOf(trips.id).length]).toEqual([undefined, 2])
})

test('a list without owners doesn’t give a user’s collections to the next user', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: photo })
  const { id, name } = trips
  server.fault('GET /api/user-collections', { body: { json: [{ id, name }] }, times: 1 })
  await actions().loadUserCollections()
  expect(named('Trips')?.userId).toBe(server.person(ada.email).id)
  await store.getActions().auth.logout()
  await actions().loadUserCollections()
  expect(collections()).toEqual([])
})

test('a collection’s name and emoji are strings, even if the account sends other types', async () => {
  await signIn(ada)
  const rows = [{ id: 'a', name: 2024, emoji: { a: 1 } }]
  server.fault('GET /api/user-collections', { body: { json: rows }, times: 1 })
  await actions().loadUserCollections()
  expect(collections()).toMatchObject([{ name: '2024', emoji: '🖼️' }])
})

test('at the start, the collections of this computer are shown before the account answers', async () => {
  const sea = onAccount('Sea')
  onAccount('Hills', [row('1')])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: sea.id, imageData: photo })
  const shown = () => collections().map((one) => [one.name, getCollectionDisplayImages(one).length])

  store = createAppStore()
  server.fault('/api/auth/verify', { delayMs: slowly })
  const restart = store.getActions().auth.loadUser()
  await eventually(() => expect(shown()).toEqual([['Sea', 1]]))
  expect(store.getState().auth.hasResolvedSession).toBe(false)

  await restart
  await actions().loadUserCollections()
  expect(shown().toSorted()).toEqual([
    ['Hills', 1],
    ['Sea', 1],
  ])
})

test('a picture that is removed before the first load has ended doesn’t come back', async () => {
  const sea = onAccount('Sea')
  const hills = onAccount('Hills')
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: sea.id, imageData: crop })

  store = createAppStore()
  await store.getActions().auth.loadUser()
  server.fault(`/api/user-collections/${hills.id}/images`, { delayMs: 2 * slowly })
  const loading = actions().loadUserCollections()
  await untilAsked(/images/)
  await new Promise((resolve) => setTimeout(resolve, slowly / 2))
  const images = getCollectionDisplayImages(named('Sea'))
  expect(images).toHaveLength(1)
  await actions().removeImages({ collectionId: sea.id, images })
  await loading
  expect(sea.images).toEqual([])
  expect(getCollectionDisplayImages(named('Sea'))).toEqual([])
})

test('photos stay visible when the library doesn’t answer', async () => {
  const trips = onAccount('Trips', [row('1')])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: photo })
  library.refuse('getDesktopStates')
  await actions().loadUserCollections()
  expect(named('Trips')).toMatchObject({ remoteImages: { length: 1 }, localArtifacts: { length: 1 } })
  expect(store.getState().userCollections).toMatchObject({ hasLoaded: true, isLoading: false })
})

test('collections that another device has published or deleted show it after the next refresh', async () => {
  const [trips, old] = [onAccount('Trips', [row('1')]), onAccount('Old')]
  await signIn(ada)
  await actions().loadUserCollections()
  trips.publishedAt = new Date().toISOString()
  expect(await actions().refreshCollectionsFromAccount()).toBe(true)
  expect(named('Trips')).toMatchObject({ isPublic: true, remoteImages: { length: 1 } })
  const { collections: rows } = server.person(ada.email)
  rows.splice(rows.indexOf(old), 1)
  server.fault('/api/user-collections', { breaks: true, times: 1 })
  expect(await actions().refreshCollectionsFromAccount()).toBe(false)
  expect(named('Old')).toBeDefined()
  expect(await actions().refreshCollectionsFromAccount()).toBe(true)
  expect(named('Old')).toBeUndefined()
})

test('a photo that another computer adds to a shared library appears after the next refresh, even if its collection isn’t open', async () => {
  const { id } = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  await bridge.bridge.collections.appendToLocal({ collectionId: id, localInputs: [photo] } as never)
  await actions().refreshCollectionsFromAccount()
  expect(getCollectionDisplayImages(named('Trips'))).toMatchObject([{ localPath: photo.localPath }])

  // A refresh that finds nothing new reads no files and renders nothing again. With thousands of photos, both would
  // block the window for a moment.
  const { collections } = store.getState().userCollections
  const reads = bridge.callsTo('collections.getDesktopStates').length
  await actions().refreshCollectionsFromAccount()
  expect(store.getState().userCollections.collections).toBe(collections)
  expect(bridge.callsTo('collections.getDesktopStates')).toHaveLength(reads)
})

test('a collection that another computer adds to a shared library appears after the next refresh', async () => {
  await signIn(ada)
  await actions().loadUserCollections()
  const userId = server.person(ada.email).id
  library.append({ collectionId: 'shared', localInputs: [photo], collectionMeta: { name: 'Shared', userId } })
  await actions().refreshCollectionsFromAccount()
  expect(getCollectionDisplayImages(named('Shared'))).toMatchObject([{ localPath: photo.localPath }])

  // The second refresh finds no new collection, so it sends only one request instead of loading everything.
  const asked = server.requests.length
  await actions().refreshCollectionsFromAccount()
  expect(server.requests.length - asked).toBe(1)
})

test('after a failure, the server isn’t asked again for a while', async () => {
  await signIn(ada)
  const mend = server.fault('/api/user-collections', { status: 500 })
  await actions().loadUserCollections()
  expect(store.getState().userCollections).toMatchObject({
    hasLoaded: false,
    isLoading: false,
  })
  mend()
  const asked = server.requests.length
  await actions().loadUserCollections()
  expect(server.requests).toHaveLength(asked)
  await actions().loadUserCollections({ force: true })
  expect(store.getState().userCollections).toMatchObject({ hasLoaded: true })
})

test('a file is deleted if another device has removed its row, but not if the answer may be incomplete', async () => {
  const trips = onAccount('Trips', [row('42', { variant_key: 'orvella:1' })])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  await actions().loadUserCollections()
  await new Promise((resolve) => setTimeout(resolve, 2))

  trips.images = []
  server.fault(`/api/user-collections/${trips.id}/images`, {
    body: { json: { images: [], total: 1 } },
    times: 2,
  })
  await actions().refreshCollectionsFromAccount()
  expect([named('Trips')?.remoteImages, library.filesOf(trips.id)]).toMatchObject([[], { length: 1 }])

  await actions().refreshCollectionsFromAccount()
  expect([named('Trips')?.localArtifacts, library.filesOf(trips.id)]).toEqual([[], []])
})

test('returning to the window reads a long collection only if another device has changed it', async () => {
  const rows = Array.from({ length: 350 }, (_, n) => row(`${n}`))
  const trips = onAccount('Trips', rows)
  await signIn(ada)
  await actions().loadUserCollections()
  const requestsFor = async (change: () => void) => {
    change()
    const asked = server.requests.length
    await actions().refreshCollectionsFromAccount()
    expect(named('Trips')?.remoteImages.map(({ id }) => id)).toEqual(trips.images.map(({ id }) => id))
    return server.requests.length - asked
  }
  expect(await requestsFor(() => {})).toBe(2)
  await requestsFor(() => trips.images.pop())
  await requestsFor(() => trips.images.unshift(row('new')))
  await requestsFor(() => trips.images.splice(200, 1))
})

test('a picture that is removed while a long list is read hides no other picture', async () => {
  const rows = Array.from({ length: 150 }, (_, n) => row(`${n}`))
  const trips = onAccount('Trips', rows)
  await signIn(ada)
  await actions().loadUserCollections()
  // Removes the first row after the server has answered the first page. The other rows then move up by one place, and
  // row 100 is on neither page.
  trips.images = rows.slice(1)
  const json = { images: rows.slice(0, 100), total: 150, totalPages: 2 }
  server.fault(`/api/user-collections/${trips.id}/images`, { body: { json }, times: 1 })
  await actions().loadUserCollections()
  expect(named('Trips')!.remoteImages.map(({ id }) => id)).toEqual(trips.images.map(({ id }) => id))
})

test.each([
  ['its file was linked to it before the rows were read', 2000, ['a']],
  ['its file was linked to it while the rows were read', 500, undefined],
  ['the server may have left out rows', null, undefined],
])('a missing row counts as deleted only if that is certain: %s', (_, rowsReadAt, removed) => {
  const serverSync = {
    state: 'synced',
    rowId: 'r',
    syncedAt: new Date(1000).toISOString(),
  } as Artwork['serverSync']
  const trips = collectionFromDesktopSummary({ id: 'trips', userId: '7', isLocalOnly: false })
  const collection = { ...trips, localArtifacts: [{ original: null, assetId: 'a', serverSync }] }
  expect(planReconciliation(collection, rowsReadAt)?.removedAssetIds).toEqual(removed)
})

test('photos that were added in the same millisecond don’t change places at each refresh', () => {
  const createdAt = new Date(1000).toISOString()
  const localArtifacts = ['a', 'b'].map((assetId, order) => ({ original: null, assetId, createdAt, order }))
  const trips = collectionFromDesktopSummary({ id: 'trips', userId: '7', isLocalOnly: false })
  expect(planReconciliation({ ...trips, localArtifacts }, null)).toBeNull()
})

test('a crop that is added during a slow load is shown afterwards, and only once', async () => {
  const trips = onAccount('Trips', [row('1')])
  await signIn(ada)
  await actions().loadUserCollections()
  // Makes the server answer late, with the list from before the crop was added.
  const rows = { images: [...trips.images], total: 1 }
  server.fault(`/api/user-collections/${trips.id}/images`, {
    body: { json: rows },
    delayMs: slowly,
    times: 1,
  })
  const loading = actions().loadUserCollections()
  await untilAsked(/images$/)
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  await actions().saveCollection({ id: trips.id, name: 'Journeys', emoji: '🧳', color: '#4E637D' })
  const made = await actions().saveCollection({ name: 'New', emoji: '✨', color: '#4E637D' })
  await loading

  expect(
    getCollectionDisplayImages(named('Journeys')).map(({ localPath, original }) => localPath ?? original?.id),
  ).toEqual(['/home/photo.jpg', '1'])
  expect(trips.images.map(({ variant_key }) => variant_key)).toEqual(['orvella:1', ''])
  expect(library.filesOf(trips.id)).toMatchObject([{ serverSync: { imageId: '42' } }])
  expect(
    collections()
      .map(({ id }) => id)
      .toSorted(),
  ).toEqual([trips.id, made.id].toSorted())
})

test('a new name from another computer replaces the old one here, with and without files', async () => {
  const [bare, filled] = [onAccount('Bare'), onAccount('Filled')]
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: filled.id, imageData: photo })
  for (const { id } of [bare, filled])
    await actions().saveCollection({ id, name: 'Ours', emoji: '🌊', color: '#2F6B80' })

  for (const one of [bare, filled]) Object.assign(one, { name: 'Theirs', description: 'Changed there' })
  await actions().loadUserCollections()
  expect(collections().map(({ name, description }) => [name, description])).toEqual([
    ['Theirs', 'Changed there'],
    ['Theirs', 'Changed there'],
  ])
})

test('changing the colour keeps the name that another computer has given meanwhile', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  trips.name = 'Theirs'
  await actions().saveCollection({ id: trips.id, name: 'Trips', emoji: '🖼️', color: '#2F6B80' })
  expect(trips).toMatchObject({ name: 'Theirs', color: '#2F6B80' })
  expect(collections()).toMatchObject([{ name: 'Theirs', color: '#2F6B80' }])
})

test('two changes at the same time are both kept', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  const { id, name, emoji, color } = collections()[0]!
  await Promise.all([
    actions().saveCollection({ id, name: 'Journeys', emoji, color }),
    actions().saveCollection({ id, name, emoji: '🧳', color }),
  ])
  expect(trips).toMatchObject({ name: 'Journeys', emoji: '🧳' })
  expect(collections()).toMatchObject([{ name: 'Journeys', emoji: '🧳' }])
})

test('a load stops when its user signs out', async () => {
  const trips = onAccount('Trips', [row('1')])
  onAccount('Bea’s own', [], bea)
  library.append({
    collectionId: trips.id,
    localInputs: [crop],
    collectionMeta: { userId: server.person(ada.email).id },
  })
  await signIn(ada)
  server.fault('/api/auth/logout', { status: 500 })
  server.fault('GET /api/user-collections', { delayMs: slowly, times: 1 })
  const loading = actions().loadUserCollections()
  const waiting = actions().loadUserCollections()
  await untilAsked(/user-collections$/)

  await store.getActions().auth.logout()
  await signIn(bea)
  await actions().loadUserCollections()
  expect(collections().map(({ name }) => name)).toEqual(['Bea’s own'])
  expect(store.getState().userCollections).toMatchObject({ isLoading: false, hasLoaded: true })

  expect(await Promise.all([loading, waiting])).toEqual([[], []])
  expect(collections().map(({ name }) => name)).toEqual(['Bea’s own'])
  const writes = server.requests.filter(
    ({ method, path }) => method !== 'GET' && path.startsWith('/api/user-collections'),
  )
  expect(writes).toEqual([])
})

test('the user’s own photos go to the library, and catalogue pictures to the account', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  const art = ['1', '2', '3'].map((id) => artworkFromRecord({ id, source: 'met', urls: { full: id } }))
  const copy: Artwork = { ...photo, original: { source: 'met', id: '4' } }
  const imagesArray = [photo, { ...photo, localPath: '/home/other.jpg' }, ...art, copy]
  expect(await actions().addImagesBulkThunk({ collectionId: trips.id, imagesArray })).toEqual({
    added: 6,
    duplicates: 0,
    errors: 0,
  })
  expect(trips.images.map(({ image_id }) => image_id)).toEqual(['4', '3', '2', '1'])
  expect(named('Trips')?.remoteImages.map(({ original }) => original?.id)).toEqual(['4', '3', '2', '1'])
  expect(library.filesOf(trips.id)).toHaveLength(2)
  expect(getCollectionDisplayImages(named('Trips'))).toHaveLength(6)

  await expect(actions().addImageThunk({ collectionId: trips.id, imageData: art[0]! })).rejects.toThrow()
  actions().setPublished({ id: trips.id, isPublic: true })
  await expect(actions().addImageThunk({ collectionId: trips.id, imageData: photo })).rejects.toThrow(
    /from your computer/,
  )
})

test('a former guest collection keeps files of all its pictures, also if photos and paintings are added together', async () => {
  const { id } = await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
  await actions().addImageThunk({ collectionId: id, imageData: photo })
  await signIn(ada)
  await actions().loadUserCollections()
  const painting = artworkFromRecord({ id: '1', source: 'met', urls: { full: '1' } })
  const imagesArray = [{ ...photo, localPath: '/home/other.jpg' }, painting]
  await actions().addImagesBulkThunk({ collectionId: named('Sea')!.id, imagesArray })
  expect(library.filesOf(named('Sea')!.id)).toHaveLength(3)
  expect(getCollectionDisplayImages(named('Sea'))).toHaveLength(3)
})

test('retrying a conversion doesn’t duplicate files that were made on this computer', async () => {
  const { id } = onAccount('Sea', [row('1')])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: id, imageData: crop })
  expect(getCollectionDisplayImages(named('Sea'))).toHaveLength(2)
  await actions().resumeCollectionConversion({ collectionId: id, orientationMode: 'landscape' })
  const [[request]] = bridge.callsTo('collections.resumeConversion') as [[{ remoteImages: Artwork[] }]]
  expect(request.remoteImages.map(({ original }) => original?.id)).toEqual(['1'])
})

test('a row that belongs to two files stays until both files are removed', async () => {
  const trips = onAccount('Trips', [row('42', { variant_key: 'orvella:1' })])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImagesBulkThunk({ collectionId: trips.id, imagesArray: [crop, crop] })
  const remove = () => {
    const [imageData] = named('Trips')!.localArtifacts
    return actions().removeImageThunk({ collectionId: trips.id, image: imageData! })
  }
  await remove()
  expect(trips.images).toHaveLength(1)
  await remove()
  expect([trips.images, named('Trips')?.remoteImages, library.filesOf(trips.id)]).toEqual([[], [], []])
})

test.each([
  ['the library’s drive is disconnected', () => library.refuse('reconcileServerArtifacts')],
  [
    'its rows can’t all be read',
    () => server.fault('GET /api/user-collections/*', { body: { json: { images: [], total: 1 } }, times: 1 }),
  ],
])('a crop that was removed on another device doesn’t come back while %s', async (_, hinder) => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  await actions().loadUserCollections()
  await new Promise((resolve) => setTimeout(resolve, 2))
  trips.images = []
  hinder()
  await actions().loadUserCollections()
  expect(trips.images).toEqual([])
})

test('many pictures are removed together, and one that the account can’t remove stays', async () => {
  const rows = Array.from({ length: 120 }, (_, i) => row(`${i}`))
  const trips = onAccount('Trips', rows)
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  server.fault(`DELETE /api/user-collections/${trips.id}/images/${encodeURIComponent('row 7')}`, {
    status: 500,
  })

  const images = getCollectionDisplayImages(named('Trips'))
  expect(images).toHaveLength(121)
  const failures = await actions().removeImages({ collectionId: trips.id, images })
  expect([...failures.keys()].map(({ id }) => id)).toEqual(['row 7'])
  expect(getCollectionDisplayImages(named('Trips')).map(({ id }) => id)).toEqual(['row 7'])
  expect(trips.images.map(({ id }) => id)).toEqual(['row 7'])
  expect(library.filesOf(trips.id)).toEqual([])
})

test('removing a crop also deletes its row on the account, even if the window doesn’t know the row', async () => {
  const trips = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  server.fault(`/api/user-collections/${trips.id}/images/bulk`, { breaks: true, times: 1 })
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  expect([trips.images, named('Trips')?.remoteImages]).toMatchObject([{ length: 1 }, { length: 0 }])
  const [imageData] = named('Trips')!.localArtifacts
  await actions().removeImageThunk({ collectionId: trips.id, image: imageData! })
  expect([trips.images, library.filesOf(trips.id)]).toEqual([[], []])
})

test('deleting something that another device has already deleted succeeds', async () => {
  const trips = onAccount('Trips', [row('1')])
  await signIn(ada)
  await actions().loadUserCollections()
  trips.images = []
  await actions().removeImageThunk({ collectionId: trips.id, image: { id: 'row 1', original: null } })
  expect(named('Trips')?.remoteImages).toEqual([])
  server.person(ada.email).collections = []
  await actions().deleteCollection(trips.id)
  expect(collections()).toEqual([])
})

test('while the library can’t be changed, nothing that has files in it is deleted on the account', async () => {
  const trips = onAccount('Trips', [row('42', { variant_key: 'orvella:1' })])
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: trips.id, imageData: crop })
  for (const member of ['updateMetadata', 'removeLocalArtifact', 'deleteDesktopState'] as const)
    library.refuse(member)
  const [imageData] = named('Trips')!.localArtifacts
  const removal = actions().removeImageThunk({ collectionId: trips.id, image: imageData! })
  await expect(removal).rejects.toThrow('The disk is full')
  await expect(actions().deleteCollection(trips.id)).rejects.toThrow('The disk is full')
  expect(server.person(ada.email).collections).toEqual([trips])
  expect([trips.images, named('Trips')?.remoteImages]).toMatchObject([{ length: 1 }, { length: 1 }])
})

test('many collections are read a few at a time', async () => {
  for (let i = 0; i < 40; i++) onAccount(`Collection ${i}`, [row('1')])
  await signIn(ada)
  let [atOnce, most] = [0, 0]
  const ask = globalThis.fetch
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...args) => {
    most = Math.max(most, ++atOnce)
    return ask(...args).finally(() => atOnce--)
  })
  await actions().loadUserCollections()
  vi.mocked(globalThis.fetch).mockRestore()
  expect([collections().length, most]).toEqual([40, 8])
})

test('a crop that is removed while a load sends it to the account doesn’t come back', async () => {
  const { id } = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  server.fault('POST /api/user-collections/*', { status: 503, times: 1 })
  await actions().addImageThunk({ collectionId: id, imageData: crop })
  for (const path of ['/api/uploads/variant-thumbnail', `/api/user-collections/${id}/images/bulk`]) {
    server.fault(`POST ${path}`, { delayMs: slowly, times: 1 })
    const loading = actions().loadUserCollections({ force: true })
    await untilAsked(new RegExp(`${path}$`))
    const [shown] = getCollectionDisplayImages(named('Trips'))
    await actions().removeImageThunk({ collectionId: id, image: shown! })
    await loading
    const onServer = server.person(ada.email).collections[0]!.images
    expect([getCollectionDisplayImages(named('Trips')), onServer]).toEqual([[], []])
    server.fault('POST /api/user-collections/*', { status: 503, times: 1 })
    await actions().addImageThunk({ collectionId: id, imageData: crop })
  }
})

test.each([
  ['before it is sent to the account', false],
  ['while it is sent to the account', true],
])('a new crop that is removed %s doesn’t come back', async (_, isRemovedLate) => {
  const { id } = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  server.fault('POST /api/uploads/variant-thumbnail', { delayMs: slowly, times: 1 })
  const adding = actions().addImageThunk({ collectionId: id, imageData: crop })
  await untilAsked(/thumbnail$/)
  await actions().refreshCollectionDesktopState(id)
  const [shown] = getCollectionDisplayImages(named('Trips'))
  const removeFile = library.answers!.removeLocalArtifact!
  Object.assign(library.answers!, {
    async removeLocalArtifact(collectionId: string, assetId: string) {
      if (isRemovedLate) await adding
      return removeFile(collectionId, assetId)
    },
  })
  await actions().removeImageThunk({ collectionId: id, image: shown! })
  await adding
  const onServer = server.person(ada.email).collections[0]!.images
  expect([getCollectionDisplayImages(named('Trips')), onServer]).toEqual([[], []])
})

test('a new collection is listed once, even if the list is read before the account’s answer arrives', async () => {
  await signIn(ada)
  let go = () => {}
  const real = globalThis.fetch
  const held = new Promise<void>((resolve) => (go = resolve))
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await real(...request)
    if (request[1]?.method === 'POST') await held
    return answer
  })
  const saving = actions().saveCollection({ name: 'New', emoji: '🌊', color: '#123456' })
  await eventually(() => expect(server.person(ada.email).collections).toHaveLength(1))
  await actions().loadUserCollections({ force: true })
  go()
  await saving
  asked.mockRestore()
  expect(collections().map(({ name }) => name)).toEqual(['New'])
})

test('"Put Back" without an answer of the account is finished later, and leaves no second collection', async () => {
  const { id } = onAccount('Trips')
  await signIn(ada)
  await actions().loadUserCollections()
  await actions().addImageThunk({ collectionId: id, imageData: photo })
  const person = server.person(ada.email)
  person.collections = []
  await actions().loadUserCollections()
  // Makes the account create the collection without an answer. The list of collections can't be read afterwards.
  server.fault('POST /api/user-collections', { breaks: true, times: 1 })
  const { getUserCollections } = userCollectionsApi
  const list = vi.spyOn(userCollectionsApi, 'getUserCollections').mockRejectedValue(new Error('Offline'))
  list.mockImplementationOnce(getUserCollections)
  await expect(actions().restoreMissingCollection(id)).rejects.toThrow()
  list.mockRestore()
  await actions().loadUserCollections({ force: true })
  expect(person.collections).toHaveLength(1)
  expect(collections()).toMatchObject([{ id: person.collections[0]!.id, name: 'Trips' }])
})
