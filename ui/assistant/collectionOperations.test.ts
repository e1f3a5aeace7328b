// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { newCollection } from '../../simulators/account/accountState'
import { appStore } from '../appStore'
import { installTestBridge } from '../bridge'
import { createTestLibrary } from '../collections/store/testLibrary'
import { startTestAccountServer } from '../window/account/testAccountServer'
import { collectionArtOperations } from './collectionArtOperations'
import { collectionOperations } from './collectionOperations'

const operations = { ...collectionOperations, ...collectionArtOperations }
const ada = { email: 'ada@home.example', password: 'secret of Ada' }

async function openAccount(library = createTestLibrary()) {
  const server = await startTestAccountServer([ada])
  onTestFinished(() => server.close())
  const image = { getDimensions: () => ({ width: 3840, height: 2160 }) }
  installTestBridge(createFakeBridge({ collections: library.answers, image }).bridge)
  return server
}

const image = {
  id: 'row',
  image_id: '42',
  image_source: 'met',
  image_url: 'https://art.example/42.jpg',
  thumbnail_url: null,
  variant_key: '',
  image_metadata: {},
}

test('a collection whose artworks could not be loaded is not taken for an empty one, and not deleted', async () => {
  const server = await openAccount()
  const party = newCollection({ name: 'Party', images: [image] })
  server.person(ada.email).collections.push(party)
  const { auth, userCollections } = appStore.getActions()
  const { listCollections, deleteCollection, getCollectionArt } = operations

  const mend = server.fault(`/api/user-collections/${party.id}/images`, { status: 500 })
  auth.setResolvedSession(true)
  await auth.login(ada)
  await userCollections.loadUserCollections()
  expect(await listCollections!({})).toMatchObject({
    collections: [{ name: 'Party', incomplete: expect.stringContaining('may hold more') }],
  })
  for (const operation of [getCollectionArt, deleteCollection]) {
    await expect(operation!({ collectionId: party.id })).rejects.toThrow("Couldn't load")
  }
  mend()
  expect(await deleteCollection!({ collectionId: party.id })).toMatchObject({ deleted: false, artworks: 1 })
  expect(await listCollections!({})).not.toMatchObject({ collections: [{ incomplete: expect.anything() }] })
})

test('AI apps see what a phone has changed since the window was last used', async () => {
  const server = await openAccount()
  const trips = newCollection({ name: 'Trips', images: [image] })
  const party = newCollection({ name: 'Party' })
  server.person(ada.email).collections.push(trips, party)
  const { auth, userCollections } = appStore.getActions()
  const { listCollections, deleteCollection, addArt } = operations
  auth.setResolvedSession(true)
  await auth.login(ada)
  await userCollections.loadUserCollections()

  trips.images.push({ ...image, id: 'second row', image_id: '43' })
  expect(await deleteCollection!({ collectionId: trips.id })).toMatchObject({ artworks: 2 })
  server.person(ada.email).collections = [trips, newCollection({ name: 'From the phone' })]
  await expect(addArt!({ collectionId: party.id, imageData: {} })).rejects.toThrow(
    'No collection with that id',
  )
  expect(await listCollections!({})).toMatchObject({
    collections: [{ name: 'Trips', artworks: 2 }, { name: 'From the phone' }],
  })
})

test('two calls at once that create a collection with the same name create only one', async () => {
  const server = await openAccount()
  const { auth } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  const { createCollection } = operations
  const answers = await Promise.all([createCollection!({ name: 'Sea' }), createCollection!({ name: 'sea' })])
  expect(answers).toMatchObject([{ created: true }, { created: false, already_exists: true }])
  expect(server.person(ada.email).collections).toHaveLength(1)
})

test('an AI app can look through a large collection in parts', async () => {
  const server = await openAccount()
  const images = ['1', '2', '3'].map((id) => ({ ...image, id, image_id: id }))
  const trips = newCollection({ name: 'Trips', images })
  server.person(ada.email).collections.push(trips)
  const { auth } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  const read = async (skip: number) => {
    const part = { collectionId: trips.id, limit: 2, skip }
    const { artworks } = (await operations.getCollectionArt!(part)) as {
      artworks: { artwork_id: string }[]
    }
    return artworks.map(({ artwork_id }) => artwork_id)
  }
  const parts = [await read(0), await read(2)]
  expect(parts.map(({ length }) => length)).toEqual([2, 1])
  expect(parts.flat().sort()).toEqual(['1', '2', '3'])
})

test('an AI app can put a picture back that it has removed, but only once', async () => {
  const server = await openAccount()
  const trips = newCollection({ name: 'Trips', images: [image] })
  server.person(ada.email).collections.push(trips)
  const { auth } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  const { removeArt, addArt } = operations
  const collectionId = trips.id
  expect(await removeArt!({ collectionId, artworkIds: [image.id] })).toMatchObject({ removed: 1 })
  expect(trips.images).toEqual([])
  const copyOf = { collectionId, artworkId: image.id }
  // AI apps may repeat a call before they have its answer.
  const answers = await Promise.all([1, 2].map(() => addArt!({ collectionId, copyOf })))
  expect(answers).toMatchObject([{ added: true }, { already_in_collection: true }])
  expect(trips.images).toMatchObject([{ image_id: '42', image_source: 'met' }])
})

test('an AI app can’t add a photo to a collection that has it already', async () => {
  const library = createTestLibrary()
  const server = await openAccount(library)
  const [trips, party] = [newCollection({ name: 'Trips' }), newCollection({ name: 'Party' })]
  server.person(ada.email).collections.push(trips, party)
  const photo = { id: 'sea', original: null, localPath: '/sea.jpg', fileHash: 'sea' }
  for (const { id } of [trips, party]) library.append({ collectionId: id, localInputs: [photo] })
  const { auth } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  const { artworks } = (await operations.getCollectionArt!({ collectionId: trips.id })) as {
    artworks: { artwork_id: string }[]
  }
  const copyOf = { collectionId: trips.id, artworkId: artworks[0]!.artwork_id }
  expect(await operations.addArt!({ collectionId: party.id, copyOf })).toMatchObject({
    already_in_collection: true,
  })
  expect(library.filesOf(party.id)).toHaveLength(1)
})
