// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { newCollection } from '../../simulators/account/accountState'
import { appStore } from '../appStore'
import { installBridge } from '../bridge'
import { createTestLibrary } from '../collections/store/testLibrary'
import { startTestAccountServer } from '../window/account/testAccountServer'
import { collectionOperations } from './collectionOperations'

test('a collection whose artworks could not be loaded is not taken for an empty one, and not deleted', async () => {
  const ada = { email: 'ada@home.example', password: 'secret of Ada' }
  const server = await startTestAccountServer([ada])
  onTestFinished(() => server.close())
  installBridge(createFakeBridge({ collections: createTestLibrary().answers }).bridge)
  const image = { id: 'row', image_id: '42', image_source: 'met', image_url: 'https://art.example/42.jpg' }
  const party = newCollection({
    name: 'Party',
    images: [{ ...image, thumbnail_url: null, variant_key: '', image_metadata: {} }],
  })
  server.person(ada.email).collections.push(party)
  const { auth, userCollections } = appStore.getActions()
  const { listCollections, deleteCollection, getCollectionArt } = collectionOperations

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
